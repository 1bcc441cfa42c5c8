const QUOTED = /["“]([^"“”]+)["”]/g
const VERB_ALONE = /^(delete|remove)\s*\?$/i
const VERB_AND_KIND =
  /^((?:delete|remove)\s+)((?:folder|clip|recording|preset|product|asset|macro|scene|template)\s*\?)$/i

/** Takes the name of the thing out of the question: the dialog shows it on its own. It may contain quotes. */
function withoutSubject(title: string, subject: string): string {
  const name = subject.replace(/[$()*+.?[\\\]^{|}]/g, '\\$&')
  return title.replace(new RegExp(`["“]\\s*${name}\\s*["”]`, 'i'), ' ')
}

/** The question as it is shown, before translation: readable without the name that the dialog shows below it. */
export function formatConfirmTitle(title: string, subject = ''): string {
  const name = subject.trim()
  if (!name) return title.trim().replace(QUOTED, '“$1”')
  const question = withoutSubject(title.trim(), name).replace(/\s+\?/g, '?').replace(/\s+/g, ' ').trim()
  if (VERB_ALONE.test(question)) return question.replace(VERB_ALONE, '$1 this item?')
  return question.replace(VERB_AND_KIND, '$1this $2').replace(QUOTED, '“$1”')
}
