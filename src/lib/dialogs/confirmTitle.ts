const QUOTED = /["“]([^"“”]+)["”]/g
const VERB_ALONE = /^(delete|remove)\s*\?$/i
const VERB_AND_KIND =
  /^((?:delete|remove)\s+)((?:folder|clip|recording|preset|product|asset|macro|scene|template)\s*\?)$/i

/** Takes the name of the thing out of the question: the dialog shows it on its own. */
function withoutSubject(title: string, subject: string): string {
  for (const { 0: quoted, 1: name, index } of title.matchAll(QUOTED)) {
    if (name?.trim().toLowerCase() !== subject.toLowerCase()) continue
    return `${title.slice(0, index).trimEnd()} ${title.slice(index + quoted.length).trimStart()}`
  }
  return title
}

/** The question as it is shown, before translation: readable without the name that the dialog shows below it. */
export function formatConfirmTitle(title: string, subject = ''): string {
  const name = subject.trim()
  if (!name) return title.trim().replace(QUOTED, '“$1”')
  const question = withoutSubject(title.trim(), name).replace(/\s+\?/g, '?').replace(/\s+/g, ' ').trim()
  if (VERB_ALONE.test(question)) return question.replace(VERB_ALONE, '$1 this item?')
  return question.replace(VERB_AND_KIND, '$1this $2').replace(QUOTED, '“$1”')
}
