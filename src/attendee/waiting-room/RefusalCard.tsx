/*
 * Fits a refusal to RegistrationStatePage, which draws it: the screen name becomes the kind, and
 * the email setting is formatted on the way. Only screens that count as registration link screens
 * get a register address; for the others it is empty.
 */
import { isRegistrationLinkScreen, registerPageUrl } from '@/entry/links/refusals/refusalScreens'
import { formatOnOffUnknown } from '@/public/model/page/registrationEmails'
import type { SessionNoun } from '@/public/model/page/sessionNoun'
import { RegistrationStatePage } from '@/public/register/RegistrationStatePage'

export interface RefusalCardProps {
  screen: string
  webinarId: string | undefined
  /**
   * Queue passes the host's reason here, or an empty text.
   */
  message?: string
  emailsEnabled?: unknown
  isWebinar?: boolean
  noun?: SessionNoun
  keepsChecking?: boolean
}

/** Why an attendee is not let in, with the way to the registration where that helps. */
export function RefusalCard({
  screen,
  webinarId,
  emailsEnabled,
  message,
  isWebinar,
  noun,
  keepsChecking,
}: RefusalCardProps) {
  return (
    <RegistrationStatePage
      kind={screen}
      emailSetting={formatOnOffUnknown(emailsEnabled)}
      registerHref={isRegistrationLinkScreen(screen) ? registerPageUrl(webinarId) : ''}
      {...{ message, isWebinar, noun, keepsChecking }}
    />
  )
}
