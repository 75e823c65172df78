#include "common/effects/collection/registry.h"

// Members that have a name and a place already, but no sound of their own: with them the signal passes.
// Whoever writes one strikes its line here; the last takes the file away.

// clang-format off

//
// Saturation
//

const DataSheet collection::tiraval{"Tiraval"};

const DataSheet collection::zonterra{"Zonterra"};

const DataSheet collection::korvath{"Korvath"};

const DataSheet collection::parnel{"Parnel"};

const DataSheet collection::kalvor{"Kalvor"};

const DataSheet collection::gorvast{"Gorvast"};

const DataSheet collection::lindqar{"Lindqar"};

const DataSheet collection::veskel{"Veskel"};

const DataSheet collection::pelloran{"Pelloran"};

//
// More saturation, filters, tape
//

const DataSheet collection::tessik{"Tessik"};

const DataSheet collection::hovvel{"Hovvel"};

const DataSheet collection::ruvanth{"Ruvanth"};

const DataSheet collection::maravelle{"Maravelle"};

const DataSheet collection::tavrin{"Tavrin"};

const DataSheet collection::fostrel{"Fostrel"};

const DataSheet collection::corvessa{"Corvessa"};

const DataSheet collection::nebrin{"Nebrin"};

const DataSheet collection::dunvask{"Dunvask"};

const DataSheet collection::tzarmo{"Tzarmo"};

const DataSheet collection::distra{"Distra"};

const DataSheet collection::sulvane{"Sulvane"};

const DataSheet collection::belmarch{"Belmarch"};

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
