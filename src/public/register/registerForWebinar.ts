/*
 * Sends a visitor's registration together with where they came from. The attribution read from the
 * address is merged with the form's answers into `customFields`, and an answer that does not
 * confirm the registration is turned into an error.
 */
import { recordOf } from '@protocol/fields'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { text } from '@/lib/language/text'
import { getRegistrationDeviceId } from '@/realtime/room/credentials/registration/registrationDevice'
import type { RegistrationFormValues } from '../registration-form/registrationTypes'

/** Who or what brought the visitor, as the page's address says. */
function readAttribution(address: URLSearchParams): Record<string, string | null> {
  const [token, src, source] = ['ref', 'src', 'utm_source'].map((name) => address.get(name) || null)
  // The later spread wins: with ref=abc, src=x and utm_source=mail the token is abc and the source
  // x, but the type is "mail" instead of "tier2".
  return {
    ...(token && {
      attribution_token: token,
      attribution_type: src ? 'tier2' : 'tier1',
      attribution_src: src ?? null,
    }),
    ...(source && { attribution_type: source }),
  }
}

/** Sends the form of a webinar's own page. */
export async function registerForWebinar(
  webinarId: string,
  values: RegistrationFormValues,
  address: URLSearchParams,
) {
  const { custom_fields: answers, company } = values
  const phone = values.phone.trim()
  // The visitor's own answers replace attribution entries of the same name, and a filled-in
  // company or phone replaces both.
  const customFields = {
    ...readAttribution(address),
    ...answers,
    ...(company && { company }),
    ...(phone && { phone }),
  }
  const answer = await webinarsApi.register({
    ...values,
    webinarId,
    phone,
    passcode: values.passcode || undefined,
    customFields,
    registrationDevice: getRegistrationDeviceId(),
  })
  // The request can resolve without anything being saved, so a `raw` answer or an explicit false
  // is thrown; a missing `success` passes.
  if ('raw' in recordOf(answer) || recordOf(answer).success === false)
    throw new Error(text('Unable to save registration right now.'))
  return answer
}
