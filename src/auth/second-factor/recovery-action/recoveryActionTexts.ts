import { text } from '@/lib/language/translate'
import type { RecoveryAction } from './recoveryAction'

/** What each link's page says. */
export const ACTION_TEXTS = {
  confirm: {
    title: text('Confirm your recovery request'),
    intro: text(
      "You asked for help getting back into your account because you can't use your verification phone. Confirming that this was you starts a waiting period. Nothing on your account changes yet.",
    ),
    note: text(
      "If you didn't ask for this, close this page. The request can't go any further without this confirmation.",
    ),
    button: text('Yes, this was me. Confirm request'),
    sending: text('Confirming...'),
    doneTitle: text('Request confirmed'),
    retry: text(
      "We couldn't reach the server. If you already pressed confirm, check your email before trying again. It may have gone through.",
    ),
  },
  cancel: {
    title: text('Cancel this recovery request'),
    intro: text(
      'Someone asked to change the phone number used to verify your account. Cancelling stops that request right away. Your current phone setup stays as it is.',
    ),
    note: text('If you think someone else has your password, reset it as well.'),
    button: text('Cancel the request'),
    sending: text('Cancelling...'),
    doneTitle: text('Request cancelled'),
    retry: text(
      "We couldn't reach the server. Try again. If the request was already cancelled, you'll be told so.",
    ),
  },
} as const satisfies Record<RecoveryAction, Record<string, string>>

/** For links that could not be used. */
export const ENDING_TEXTS = {
  invalid: {
    title: text("This link isn't complete"),
    body: text('Open the link from your email again. If it still does not work, start again from sign in.'),
  },
  expired: {
    title: text("This link can't be used"),
    body: text(
      'It may have expired, been used already, or not be valid. If you still need help, start again from sign in.',
    ),
  },
  expiredMaybe: {
    title: text("This link can't be used again"),
    body: text(
      'Your earlier press may have gone through. If it did, your request is waiting and you will get an email. If you still need help, start again from sign in.',
    ),
  },
  closed: {
    title: text('This request is no longer open'),
    body: text('It may already be cancelled, finished or expired. There is nothing more to do here.'),
  },
} as const
