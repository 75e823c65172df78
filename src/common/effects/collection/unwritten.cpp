#include "common/effects/collection/registry.h"

// Members that have a name and a place already, but no sound of their own: with them the signal passes.
// Whoever writes one strikes its line here; the last takes the file away.

// clang-format off

//
// Ambience
//

const DataSheet collection::elvastra{"Elvastra"};

const DataSheet collection::quorveth{"Quorveth"};

const DataSheet collection::welkran{"Welkran"};

const DataSheet collection::caldwyr{"Caldwyr"};

const DataSheet collection::fiorla{"Fiorla"};

const DataSheet collection::aldrevan{"Aldrevan"};

const DataSheet collection::ylvanor{"Ylvanor"};

const DataSheet collection::ismarde{"Ismarde"};
