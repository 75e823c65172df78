#pragma once

class OvrinPatch;

// Brings the values of a patch that an older revision wrote up to the current one, so that it sounds as it
// did. Oscillators and effects repair their own parameters.
void upgrade_patch(OvrinPatch&, int revision);
