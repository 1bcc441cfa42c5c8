import { normalizeCaptionLanguageId } from '@/realtime/speech/languages/captionLanguages'
import { bodyOf } from '../../ground/http/fields'
import { badRequest } from '../../ground/refusal'
import type { Family } from '../../platform'
import { translateWords } from './translateWords'

/** Translates captions and typed text. Guests read captions too, so nobody has to sign in; nothing is stored. */
export const translationFamily: Family = {
  routes(api) {
    api.post('/translate', (request) => {
      const body = bodyOf(request)
      const text = body.needText('text', 'There is nothing to translate.')
      const target = normalizeCaptionLanguageId(body.text('targetLang'))
      if (!target) throw badRequest('This language is not on offer.')
      return { translation: translateWords(text, body.text('sourceLang'), target) }
    })
  },
}
