/** The Unicode scripts of the languages that are not written in Latin letters alone. */
const LANGUAGES_BY_SCRIPTS = {
  Arabic: ['ar', 'fa', 'ur'],
  Armenian: ['hy'],
  Bengali: ['bn'],
  Cyrillic: ['be', 'bg', 'kk', 'mk', 'ru', 'uk'],
  'Cyrillic|Latin': ['sr'],
  Devanagari: ['hi', 'mr', 'ne'],
  Georgian: ['ka'],
  Greek: ['el'],
  Gujarati: ['gu'],
  Gurmukhi: ['pa'],
  Han: ['zh-cn', 'zh-tw'],
  'Han|Hangul': ['ko'],
  'Han|Hiragana|Katakana': ['ja'],
  Hebrew: ['he'],
  Kannada: ['kn'],
  Tamil: ['ta'],
  Telugu: ['te'],
  Thai: ['th'],
}

function letterOf(scripts: string): RegExp {
  const classes = scripts.split('|').map((script) => `\\p{Script_Extensions=${script}}`)
  return new RegExp(classes.join('|'), 'u')
}

const letterPatterns = new Map<string, RegExp>()

/** Whether at least half of a text's letters are those of the language. A text without letters fits every language. */
export function isTextInLanguageScript(text: string, language: string): boolean {
  const scripts =
    Object.entries(LANGUAGES_BY_SCRIPTS).find(([, ids]) => ids.includes(language))?.[0] ?? 'Latin'
  const pattern = letterPatterns.get(scripts) ?? letterOf(scripts)
  letterPatterns.set(scripts, pattern)
  const letters = text.match(/\p{L}/gu) ?? []
  return 2 * letters.filter((letter) => pattern.test(letter)).length >= letters.length
}
