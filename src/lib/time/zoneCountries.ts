/** Zones of each country as the time-zone database lists them: country code, then the places of each area. */
const ZONES_BY_COUNTRY = `
AD Europe:Andorra
AE Asia:Dubai
AF Asia:Kabul
AG America:Antigua
AI America:Anguilla
AL Europe:Tirane
AM Asia:Yerevan
AO Africa:Luanda
AQ Antarctica:McMurdo,Casey,Davis,DumontDUrville,Mawson,Palmer,Rothera,Syowa,Troll,Vostok
AR America:Argentina/Buenos_Aires,Argentina/Cordoba,Argentina/Salta,Argentina/Jujuy,Argentina/Tucuman,Argentina/Catamarca,Argentina/La_Rioja,Argentina/San_Juan,Argentina/Mendoza,Argentina/San_Luis,Argentina/Rio_Gallegos,Argentina/Ushuaia
AS Pacific:Pago_Pago
AT Europe:Vienna
AU Australia:Lord_Howe,Hobart,Melbourne,Sydney,Broken_Hill,Brisbane,Lindeman,Adelaide,Darwin,Perth,Eucla Antarctica:Macquarie
AW America:Aruba
AX Europe:Mariehamn
AZ Asia:Baku
BA Europe:Sarajevo
BB America:Barbados
BD Asia:Dhaka
BE Europe:Brussels
BF Africa:Ouagadougou
BG Europe:Sofia
BH Asia:Bahrain
BI Africa:Bujumbura
BJ Africa:Porto-Novo
BL America:St_Barthelemy
BM Atlantic:Bermuda
BN Asia:Brunei
BO America:La_Paz
BQ America:Kralendijk
BR America:Noronha,Belem,Fortaleza,Recife,Araguaina,Maceio,Bahia,Sao_Paulo,Campo_Grande,Cuiaba,Santarem,Porto_Velho,Boa_Vista,Manaus,Eirunepe,Rio_Branco
BS America:Nassau
BT Asia:Thimphu
BW Africa:Gaborone
BY Europe:Minsk
BZ America:Belize
CA America:St_Johns,Halifax,Glace_Bay,Moncton,Goose_Bay,Blanc-Sablon,Toronto,Iqaluit,Atikokan,Winnipeg,Resolute,Rankin_Inlet,Regina,Swift_Current,Edmonton,Cambridge_Bay,Inuvik,Creston,Dawson_Creek,Fort_Nelson,Whitehorse,Dawson,Vancouver
CC Indian:Cocos
CD Africa:Kinshasa,Lubumbashi
CF Africa:Bangui
CG Africa:Brazzaville
CH Europe:Zurich
CI Africa:Abidjan
CK Pacific:Rarotonga
CL America:Santiago,Coyhaique,Punta_Arenas Pacific:Easter
CM Africa:Douala
CN Asia:Shanghai,Urumqi
CO America:Bogota
CR America:Costa_Rica
CU America:Havana
CV Atlantic:Cape_Verde
CW America:Curacao
CX Indian:Christmas
CY Asia:Nicosia,Famagusta
CZ Europe:Prague
DE Europe:Berlin,Busingen
DJ Africa:Djibouti
DK Europe:Copenhagen
DM America:Dominica
DO America:Santo_Domingo
DZ Africa:Algiers
EC America:Guayaquil Pacific:Galapagos
EE Europe:Tallinn
EG Africa:Cairo
EH Africa:El_Aaiun
ER Africa:Asmara
ES Europe:Madrid Africa:Ceuta Atlantic:Canary
ET Africa:Addis_Ababa
FI Europe:Helsinki
FJ Pacific:Fiji
FK Atlantic:Stanley
FM Pacific:Chuuk,Pohnpei,Kosrae
FO Atlantic:Faroe
FR Europe:Paris
GA Africa:Libreville
GB Europe:London
GD America:Grenada
GE Asia:Tbilisi
GF America:Cayenne
GG Europe:Guernsey
GH Africa:Accra
GI Europe:Gibraltar
GL America:Nuuk,Danmarkshavn,Scoresbysund,Thule
GM Africa:Banjul
GN Africa:Conakry
GP America:Guadeloupe
GQ Africa:Malabo
GR Europe:Athens
GS Atlantic:South_Georgia
GT America:Guatemala
GU Pacific:Guam
GW Africa:Bissau
GY America:Guyana
HK Asia:Hong_Kong
HN America:Tegucigalpa
HR Europe:Zagreb
HT America:Port-au-Prince
HU Europe:Budapest
ID Asia:Jakarta,Pontianak,Makassar,Jayapura
IE Europe:Dublin
IL Asia:Jerusalem
IM Europe:Isle_of_Man
IN Asia:Kolkata
IO Indian:Chagos
IQ Asia:Baghdad
IR Asia:Tehran
IS Atlantic:Reykjavik
IT Europe:Rome
JE Europe:Jersey
JM America:Jamaica
JO Asia:Amman
JP Asia:Tokyo
KE Africa:Nairobi
KG Asia:Bishkek
KH Asia:Phnom_Penh
KI Pacific:Tarawa,Kanton,Kiritimati
KM Indian:Comoro
KN America:St_Kitts
KP Asia:Pyongyang
KR Asia:Seoul
KW Asia:Kuwait
KY America:Cayman
KZ Asia:Almaty,Qyzylorda,Qostanay,Aqtobe,Aqtau,Atyrau,Oral
LA Asia:Vientiane
LB Asia:Beirut
LC America:St_Lucia
LI Europe:Vaduz
LK Asia:Colombo
LR Africa:Monrovia
LS Africa:Maseru
LT Europe:Vilnius
LU Europe:Luxembourg
LV Europe:Riga
LY Africa:Tripoli
MA Africa:Casablanca
MC Europe:Monaco
MD Europe:Chisinau
ME Europe:Podgorica
MF America:Marigot
MG Indian:Antananarivo
MH Pacific:Majuro,Kwajalein
MK Europe:Skopje
ML Africa:Bamako
MM Asia:Yangon
MN Asia:Ulaanbaatar,Hovd
MO Asia:Macau
MP Pacific:Saipan
MQ America:Martinique
MR Africa:Nouakchott
MS America:Montserrat
MT Europe:Malta
MU Indian:Mauritius
MV Indian:Maldives
MW Africa:Blantyre
MX America:Mexico_City,Cancun,Merida,Monterrey,Matamoros,Chihuahua,Ciudad_Juarez,Ojinaga,Mazatlan,Bahia_Banderas,Hermosillo,Tijuana
MY Asia:Kuala_Lumpur,Kuching
MZ Africa:Maputo
NA Africa:Windhoek
NC Pacific:Noumea
NE Africa:Niamey
NF Pacific:Norfolk
NG Africa:Lagos
NI America:Managua
NL Europe:Amsterdam
NO Europe:Oslo
NP Asia:Kathmandu
NR Pacific:Nauru
NU Pacific:Niue
NZ Pacific:Auckland,Chatham
OM Asia:Muscat
PA America:Panama
PE America:Lima
PF Pacific:Tahiti,Marquesas,Gambier
PG Pacific:Port_Moresby,Bougainville
PH Asia:Manila
PK Asia:Karachi
PL Europe:Warsaw
PM America:Miquelon
PN Pacific:Pitcairn
PR America:Puerto_Rico
PS Asia:Gaza,Hebron
PT Europe:Lisbon Atlantic:Madeira,Azores
PW Pacific:Palau
PY America:Asuncion
QA Asia:Qatar
RE Indian:Reunion
RO Europe:Bucharest
RS Europe:Belgrade
RU Europe:Kaliningrad,Moscow,Kirov,Volgograd,Astrakhan,Saratov,Ulyanovsk,Samara Asia:Yekaterinburg,Omsk,Novosibirsk,Barnaul,Tomsk,Novokuznetsk,Krasnoyarsk,Irkutsk,Chita,Yakutsk,Khandyga,Vladivostok,Ust-Nera,Magadan,Sakhalin,Srednekolymsk,Kamchatka,Anadyr
RW Africa:Kigali
SA Asia:Riyadh
SB Pacific:Guadalcanal
SC Indian:Mahe
SD Africa:Khartoum
SE Europe:Stockholm
SG Asia:Singapore
SH Atlantic:St_Helena
SI Europe:Ljubljana
SJ Arctic:Longyearbyen
SK Europe:Bratislava
SL Africa:Freetown
SM Europe:San_Marino
SN Africa:Dakar
SO Africa:Mogadishu
SR America:Paramaribo
SS Africa:Juba
ST Africa:Sao_Tome
SV America:El_Salvador
SX America:Lower_Princes
SY Asia:Damascus
SZ Africa:Mbabane
TC America:Grand_Turk
TD Africa:Ndjamena
TF Indian:Kerguelen
TG Africa:Lome
TH Asia:Bangkok
TJ Asia:Dushanbe
TK Pacific:Fakaofo
TL Asia:Dili
TM Asia:Ashgabat
TN Africa:Tunis
TO Pacific:Tongatapu
TR Europe:Istanbul
TT America:Port_of_Spain
TV Pacific:Funafuti
TW Asia:Taipei
TZ Africa:Dar_es_Salaam
UA Europe:Simferopol,Kyiv
UG Africa:Kampala
UM Pacific:Midway,Wake
US America:New_York,Detroit,Kentucky/Louisville,Kentucky/Monticello,Indiana/Indianapolis,Indiana/Vincennes,Indiana/Winamac,Indiana/Marengo,Indiana/Petersburg,Indiana/Vevay,Chicago,Indiana/Tell_City,Indiana/Knox,Menominee,North_Dakota/Center,North_Dakota/New_Salem,North_Dakota/Beulah,Denver,Boise,Phoenix,Los_Angeles,Anchorage,Juneau,Sitka,Metlakatla,Yakutat,Nome,Adak Pacific:Honolulu
UY America:Montevideo
UZ Asia:Samarkand,Tashkent
VA Europe:Vatican
VC America:St_Vincent
VE America:Caracas
VG America:Tortola
VI America:St_Thomas
VN Asia:Ho_Chi_Minh
VU Pacific:Efate
WF Pacific:Wallis
WS Pacific:Apia
YE Asia:Aden
YT Indian:Mayotte
ZA Africa:Johannesburg
ZM Africa:Lusaka
ZW Africa:Harare
`

/**
 * Undefined until the first lookup, then kept for as long as the module is loaded, since the text
 * it is read from never changes. Lookups return the very arrays held here, so a caller who got
 * round the readonly type and changed one would alter later answers for that zone.
 */
let countriesByZone: Map<string, string[]> | undefined

/**
 * Turns the text, which is ordered by country, into a map ordered by zone. Line breaks part the
 * countries, spaces the areas and commas the places, with a colon after the area's name, so none
 * of these may stand inside a name. The line "CY Asia:Nicosia,Famagusta" becomes two entries,
 * Asia/Nicosia and Asia/Famagusta, each holding ['CY'].
 */
function readTable(): Map<string, string[]> {
  const table = new Map<string, string[]>()
  // The text begins and ends with a line break, which trim takes off. An empty line would add no
  // entry in any case, as it splits into an empty country without areas.
  for (const line of ZONES_BY_COUNTRY.trim().split('\n')) {
    // A country can have several areas: "ES Europe:Madrid Africa:Ceuta Atlantic:Canary" gives the
    // country ES and three areas. The parts must be one space apart, because a second space would
    // make an empty area and with it a zone named "/".
    const [country = '', ...areas] = line.split(' ')
    for (const area of areas) {
      // An area needs its colon. Without one, places falls back to an empty text and the zone's
      // name would end in a slash, so a name of a single part cannot be written in this table.
      const [name, places = ''] = area.split(':')
      for (const place of places.split(',')) {
        // A place may hold a slash of its own, which is how zones of three parts are written:
        // "America:Argentina/Ushuaia" gives America/Argentina/Ushuaia.
        const zone = `${name}/${place}`
        // Adds to the codes already found, so a zone listed under two countries would keep both,
        // in the order of the lines. Setting a new list with just this country would lose the
        // earlier one.
        table.set(zone, [...(table.get(zone) ?? []), country])
      }
    }
  }
  return table
}

/** Codes of the countries that keep the time of a zone, by the zone's current name. */
export function getZoneCountries(zone: string): readonly string[] {
  // The text is read on the first call, not on import, so a page that never asks for countries
  // doesn't pay for it. Later calls find the map and skip the reading.
  countriesByZone ??= readTable()
  // The name must match exactly, in capitals too. An older name such as Asia/Calcutta finds
  // nothing, because the table has only Asia/Kolkata, so callers have to bring a zone to its
  // current name first. UTC belongs to no country here and also gives an empty list.
  return countriesByZone.get(zone) ?? []
}
