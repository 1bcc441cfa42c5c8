import { LOCALES, readAllEntries } from '../../../scripts/texts/areaCatalogs'

/** Words that neither Spanish nor Portuguese has. */
const ENGLISH =
  /(?<!\p{L})(the|your|you|and|with|from|this|that|are|is|not|have|will|of|to|yet|all|when|what|who|their|they|it|be|by|or|an|at|up)(?!\p{L})/iu

const entries = readAllEntries()

/** The sentence in the interface's language. Unknown texts are returned unchanged. */
export function translateStep(sentence: string, locale: string): string {
  return entries.get(sentence)?.[LOCALES.findIndex((one) => one === locale)] ?? sentence
}

/** Runs in the page: every text that a person sees or hears. */
export function readTexts(): string[] {
  const texts = new Set<string>()
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) {
    const parent = walker.currentNode.parentElement
    if (
      parent?.checkVisibility({ visibilityProperty: true }) &&
      !parent.closest('script, style, code, [lang=en], [translate=no]')
    )
      texts.add(walker.currentNode.textContent?.trim() ?? '')
  }
  for (const element of document.querySelectorAll('[aria-label], [placeholder], [title], [alt]'))
    for (const name of ['aria-label', 'placeholder', 'title', 'alt'])
      texts.add(element.getAttribute(name)?.trim() ?? '')
  return [...texts].filter((text) => /\p{L}{2}/u.test(text))
}

/**
 * Texts that stayed English although the page has another language. Texts from the API are ignored,
 * because people have written them.
 */
export function findEnglish(texts: readonly string[], locale: string, answers: Iterable<string>): string[] {
  const data = [...answers].join('\n')
  const column = LOCALES.findIndex((one) => one === locale)
  return texts.filter((text) => {
    const translations = entries.get(text)
    const isUntranslated = translations ? translations[column] !== text : ENGLISH.test(text)
    return (
      isUntranslated && !translations?.includes(text) && !data.includes(JSON.stringify(text).slice(1, -1))
    )
  })
}
