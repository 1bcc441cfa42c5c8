import { text } from '@/lib/language/text'
import type { EmailSetting } from '../page/registrationEmails'

export interface NoticeFacts {
  emailSetting: EmailSetting
  isApprovalManual: boolean
  /** Whoever registers now has a seat at once. */
  canRegisterDirectly: boolean
}

const TITLES = new Map([
  ['link', text("That link doesn't open this webinar")],
  ['required', text('Register to join this webinar')],
])

function chooseBody({ emailSetting, isApprovalManual, canRegisterDirectly }: NoticeFacts): string {
  if (isApprovalManual) {
    return text('The host approves each guest. Register below, or verify your email if you already have.')
  }
  if (!canRegisterDirectly)
    return text('If you are registered, verify your email below to get your personal link.')
  return emailSetting === 'on'
    ? text(
        "Register below and we'll email your personal link. Already registered? Verify your email to get it again.",
      )
    : text('Register below, then verify your email to get your personal link.')
}

/** The notice for somebody whom a door has sent to the register page; null for other visitors. */
export function chooseRegisterNotice(notice: string | null, facts: NoticeFacts) {
  const title = TITLES.get(notice ?? '')
  return title ? { title, body: chooseBody(facts) } : null
}
