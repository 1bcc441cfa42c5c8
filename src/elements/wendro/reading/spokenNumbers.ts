const NUMBERS: Record<number, string> = {
  1: 'one un una uma um',
  2: 'two dos dois duas',
  3: 'three tres três',
  4: 'four cuatro quatro',
  5: 'five cinco',
  6: 'six seis',
  7: 'seven siete sete',
  8: 'eight ocho oito',
  9: 'nine nueve nove',
  10: 'ten diez dez',
  11: 'eleven once onze',
  12: 'twelve doce doze',
  13: 'thirteen trece treze',
  14: 'fourteen catorce quatorze',
  15: 'fifteen quince quinze',
  16: 'sixteen',
  17: 'seventeen',
  18: 'eighteen',
  19: 'nineteen',
  20: 'twenty veinte vinte',
  25: 'veinticinco',
  30: 'thirty treinta trinta',
  40: 'forty cuarenta quarenta',
  50: 'fifty cincuenta cinquenta',
  60: 'sixty sesenta sessenta',
  70: 'seventy setenta',
  80: 'eighty ochenta oitenta',
  90: 'ninety noventa',
  100: 'hundred cien cem',
  1000: 'thousand mil',
}
const SPELLED = new Map(
  Object.entries(NUMBERS).flatMap(([value, words]) =>
    words.split(' ').map((word) => [word, Number(value)] as const),
  ),
)
const NUMBER = `(?:${[...SPELLED.keys()].join('|')})`
/** Only numbers before these words become digits. Elsewhere "one" may mean anything. */
const COUNTED =
  "(?:hours?|horas?|min|sec|seg|dollars?|d[oó]lares|bucks|euros?|pounds?|reais|o['’]clock|[ap]\\.?m\\b)"
const SPOKEN = new RegExp(
  String.raw`(?<![\p{L}\d])(?:an? )?(${NUMBER}(?:(?:[ -]| and | y | e )${NUMBER}){0,6})(?= and a half |[ -]${COUNTED})`,
  'giu',
)

function valueOf(spoken: string): number {
  let [thousands, rest] = [0, 0]
  for (const word of spoken.toLowerCase().split(/[ -]/)) {
    const value = SPELLED.get(word) ?? 0
    if (value === 1000) [thousands, rest] = [(rest || 1) * 1000, 0]
    else if (value === 100) rest = (rest || 1) * 100
    else rest += value
  }
  return thousands + rest
}

/** Counts in digits: "49 dollars" for "forty-nine dollars". */
export const withDigits = (words: string): string =>
  words.replaceAll(SPOKEN, (_, spoken: string) => String(valueOf(spoken)))

/** Lengths as they are dictated, in digits: "2.5 hours" for "two and a half hours". */
export const withLengthsInDigits = (words: string): string =>
  withDigits(
    words
      .replace(/\b(?:three quarters of an|tres cuartos de) (?:hour|hora)\b/i, '45 minutes')
      .replace(/\b(?:(?:a )?quarter (?:of an )?hour|(?:un )?cuarto de hora)\b/i, '15 minutes')
      .replace(/\b(?:half (?:an )?|media |meia )(?:hour|hora)\b/i, '30 minutes')
      .replace(/\b(hours?|horas?) (?:and a half|y media|e meia)\b/i, '$1 30 minutes')
      .replace(/\b(minut[eo]s?) (?:and a half|y medio|e meio)\b/i, '$1 30 seconds')
      .replace(/\ban? (hour|minute)\b/i, '1 $1'),
  ).replaceAll(/\b(\d{1,4}) and a half(?= )/gi, '$1.5')
