#include "common/effects/collection/registry.h"

// Members that have a name and a place already, but no sound of their own: with them the signal passes.
// Whoever writes one strikes its line here; the last takes the file away.

// clang-format off

//
// More dynamics, and noises
//

const DataSheet collection::jasterel{"Jasterel"};

const DataSheet collection::brennow{"Brennow"};

const DataSheet collection::solvanne{"Solvanne"};

const DataSheet collection::ekrandi{"Ekrandi"};

const DataSheet collection::ovrin{"Ovrin"};

const DataSheet collection::drennic{"Drennic"};

const DataSheet collection::marrowin{"Marrowin"};

const DataSheet collection::zimbrel{"Zimbrel"};

const DataSheet collection::amberlune{"Amberlune"};

//
// Lo-fi
//

const DataSheet collection::splenn{"Splenn"};

const DataSheet collection::lomtrin{"Lomtrin"};

const DataSheet collection::nattrel{"Nattrel"};

const DataSheet collection::ombrix{"Ombrix"};

const DataSheet collection::fennic{"Fennic"};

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
