import { dateFormatOf, WEEKDAY_MOMENT } from '@protocol/timeForms'
import type { Caller } from '../../accounts/users/callers'
import type { Platform } from '../../platform'
import { translateText } from '../../services/translation/translateWords'
import { showAccount } from '../../workspace/account/accountFamily'

/** Writes answers in the interface's language, which is that of the workspace. */
export interface Writer {
  isEnglish: boolean
  /** Translates a sentence and fills in its values. Pages only translate sentences without values. */
  say: (sentence: string, values?: Readonly<Record<string, string | number>>) => string
  /** A moment on the asker's clocks: "Tue, Mar 4, 10:00 AM". */
  when: (instant: number | string, timeZone: string) => string
}

const LANGUAGES = { es: 'es', pt: 'pt-BR' }

export function writerFor(platform: Platform, caller: Caller): Writer {
  const [spoken = ''] = (showAccount(platform, caller).locale ?? '').toLowerCase().split(/[-_]/)
  const language = spoken === 'es' || spoken === 'pt' ? LANGUAGES[spoken] : null
  return {
    isEnglish: !language,
    say: (sentence, values = {}) =>
      (language ? translateText(sentence, language) : sentence).replace(
        /\{(#?)(\w+)\}/g,
        (placeholder, mark, name) => (mark ? '' : String(values[name] ?? placeholder)),
      ),
    when: (instant, timeZone) =>
      dateFormatOf(language ?? 'en-US', { ...WEEKDAY_MOMENT, timeZone }).format(new Date(instant)),
  }
}
