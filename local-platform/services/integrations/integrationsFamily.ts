/*
 * Registers the routes for language model answers, mail, text messages, pictures and slide deck
 * data. Each route checks its input and leaves the work to a helper, whose results stay on this
 * platform in the outbox or the file store. Mail has the longest path: a request key can merge
 * repeated requests, then the sender decides between a letter about an order and a person's own
 * message.
 */
import type { FastifyRequest } from 'fastify'
import { sendLetterToBuyer } from '../../commerce/orders/orderLetters'
import { MB, upTo } from '../../ground/http/bodyLimits'
import { bodyOf } from '../../ground/http/fields'
import { countTry, RateLimit } from '../../ground/http/rateLimit'
import { notFound, Refusal } from '../../ground/refusal'
import type { Family } from '../../platform'
import { describePdf } from '../decks/convertDeck'
import { answerModelRequest } from './answerModelRequest'
import { drawPicture } from './drawPicture'
import { openOwnMessages } from './ownMessages'

/** Replaces the outside services that a workspace uses. */
export const integrationsFamily: Family = {
  routes(api, platform) {
    const { callers, clock, events, faults, files } = platform
    const messages = openOwnMessages(platform)
    // Counted for each order, because a letter to a buyer is requested with an order and a session
    // instead of an account.
    const buyersLetters = new RateLimit(clock.now, { allowed: 10, windowMs: 60 * 60_000 })
    events.on('platform.reset', () => buyersLetters.clear())

    api.post('/integrations/invoke-llm', upTo(MB), (request) => {
      callers.need(request)
      const body = bodyOf(request)
      const prompt = body.needText('prompt', 'The request has no prompt.')
      return { success: true, ...answerModelRequest(prompt, body.sent.response_json_schema) }
    })

    const sendEmail = (request: FastifyRequest) => {
      const body = bodyOf(request)
      if (body.text('orderId') && body.text('session')) {
        // Counting comes first, so tries that fail afterwards use up the limit too.
        countTry(buyersLetters, body.text('orderId'))
        sendLetterToBuyer(platform, body)
      } else messages.mail(request)
      // This must stay behind the sending: the refusal tells the page that the mail is saved, and
      // by then it is in the outbox.
      const held = faults.switched('mail.captured')
      if (held) {
        const code = 'STUDIO_MAIL_CAPTURED'
        throw new Refusal(409, held.message ?? 'Email saved, not sent: this installation keeps its mail.', {
          code,
        })
      }
      return { success: true }
    }

    // If colleagues send the same campaign at the same time, their requests have the same keys. So
    // nobody gets the mail twice.
    api.post('/integrations/send-email', upTo(MB), async (request) => {
      // `find` instead of `need`, because buyers have no account here. Without an account or a
      // key, the request runs directly, and `messages.mail` still demands a caller.
      const accountId = callers.find(request)?.accountId
      const key = bodyOf(request).text('requestKey')
      if (!accountId || !key) return sendEmail(request)
      // The account is part of the key, so colleagues share it while equal keys of other accounts
      // stay apart. JSON keeps the parts separate: "a" and "bc" can't be mixed up with "ab" and
      // "c".
      const { body } = await platform.repeats.once(JSON.stringify(['email', accountId, key]), () => ({
        status: 200,
        body: sendEmail(request),
      }))
      return body
    })

    api.post('/integrations/send-sms', (request) => {
      messages.text(request)
      return { success: true }
    })

    api.post('/integrations/generate-image', async (request) => {
      const { accountId } = callers.need(request)
      const prompt = bodyOf(request).needText('prompt', 'Describe the picture first.')
      const picture = await files.save('picture.svg', drawPicture(prompt), accountId)
      return { success: true, image_url: files.urlOf(picture) }
    })

    // Pages only request this for slide decks.
    api.post('/integrations/extract-data', async (request) => {
      const { accountId } = callers.need(request)
      const file = files.findByUrl(bodyOf(request).needText('fileUrl', 'The request names no file.'))
      if (!file) throw notFound('This file does not exist.')
      try {
        return { status: 'success', output: await describePdf(files, file, accountId) }
      } catch {
        // Any failure while reading ends as a normal reply with the status 'error', so the page
        // gets an answer it can show. Only an unknown file is a 404.
        return { status: 'error', details: 'This file is no PDF that can be read.' }
      }
    })
  },
}
