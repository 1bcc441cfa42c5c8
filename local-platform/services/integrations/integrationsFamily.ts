import type { FastifyRequest } from 'fastify'
import { sendLetterToBuyer } from '../../commerce/orders/orderLetters'
import { bodyOf } from '../../ground/http/fields'
import { describePdf } from '../decks/convertDeck'
import { notFound, Refusal, badRequest } from '../../ground/refusal'
import type { Family, Platform } from '../../platform'
import { drawPicture } from './drawPicture'
import { answerModelRequest } from './answerModelRequest'
import { MB, upTo } from '../../ground/http/bodyLimits'

const MOST_RECEIVERS = 50

function sendOwnEmail({ callers, outbox }: Platform, request: FastifyRequest) {
  callers.need(request)
  const body = bodyOf(request)
  const receivers = body.needText('to', 'The email has no recipient.').split(',')
  if (receivers.length > MOST_RECEIVERS)
    throw badRequest(`An email goes to ${MOST_RECEIVERS} people at most.`)
  const message = {
    channel: 'email',
    subject: body.text('subject'),
    text: body.text('text') || body.text('body'),
    html: body.text('html'),
  } as const
  for (const to of receivers.map((one) => one.trim()).filter(Boolean)) outbox.send({ ...message, to })
}

/** Stands in for the services that a workspace uses from elsewhere. */
export const integrationsFamily: Family = {
  routes(api, platform) {
    const { callers, outbox, faults, files } = platform

    api.post('/integrations/invoke-llm', upTo(MB), (request) => {
      callers.need(request)
      const body = bodyOf(request)
      const prompt = body.needText('prompt', 'The request has no prompt.')
      return { success: true, ...answerModelRequest(prompt, body.sent.response_json_schema) }
    })

    const sendEmail = (request: FastifyRequest) => {
      const body = bodyOf(request)
      if (body.text('orderId') && body.text('session')) sendLetterToBuyer(platform, body)
      else sendOwnEmail(platform, request)
      const held = faults.switched('mail.captured')
      if (held) {
        const code = 'STUDIO_MAIL_CAPTURED'
        throw new Refusal(409, held.message ?? 'Email saved, not sent: this installation keeps its mail.', {
          code,
        })
      }
      return { success: true }
    }

    // Colleagues who send one campaign at the same time send the same keys, and nobody gets its mail twice.
    api.post('/integrations/send-email', upTo(MB), async (request) => {
      const accountId = callers.find(request)?.accountId
      const key = bodyOf(request).text('requestKey')
      if (!accountId || !key) return sendEmail(request)
      const { body } = await platform.repeats.once(JSON.stringify(['email', accountId, key]), async () => ({
        status: 200,
        body: sendEmail(request),
      }))
      return body
    })

    api.post('/integrations/send-sms', (request) => {
      callers.need(request)
      const body = bodyOf(request)
      outbox.send({
        channel: 'sms',
        to: body.needText('to', 'The message has no phone number.'),
        text: body.text('body') || body.text('message'),
      })
      return { success: true }
    })

    api.post('/integrations/generate-image', async (request) => {
      const { accountId } = callers.need(request)
      const prompt = bodyOf(request).needText('prompt', 'Describe the picture first.')
      const picture = await files.save('picture.svg', drawPicture(prompt), accountId)
      return { success: true, image_url: files.urlOf(picture) }
    })

    // Only files of slides are asked about.
    api.post('/integrations/extract-data', async (request) => {
      const { accountId } = callers.need(request)
      const file = files.findByUrl(bodyOf(request).needText('fileUrl', 'The request names no file.'))
      if (!file) throw notFound('This file does not exist.')
      try {
        return { status: 'success', output: await describePdf(files, file, accountId) }
      } catch {
        return { status: 'error', details: 'This file is no PDF that can be read.' }
      }
    })
  },
}
