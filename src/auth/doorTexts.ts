/*
 * Holds the wording of the account doors as constant tables, so that screens pick a message by key
 * and hold no sentences of their own. Code, waiting and recovery texts are single strings;
 * enrollment and sign-up texts are pairs of title and body. Nothing here chooses a message or
 * fills a placeholder: {time} and {email} stay in the strings until the caller supplies them.
 * Numbers such as the 6 digits and the 43 characters are typed into the sentences, so a change of
 * either length has to be made here by hand.
 */
import { text } from '@/lib/language/translate'

/**
 * What the doors say when something needs saying, in one voice: what happened, then what to do. Short, warm, never
 * the reader's fault. Translate where shown: `t(CODE_TEXTS.wrongSmsCode)`.
 */

/** The steps that ask for a 6-digit code, from an authenticator app or by text message. */
export const CODE_TEXTS = {
  wrongAppCode: text('That code didn’t work. Type the one your app shows now.'),
  wrongSmsCode: text('That code didn’t work. Check the newest text message and try again.'),
  codeLength: text('Enter all 6 digits of the code.'),
  invalidNumber: text('Enter the number with a plus sign and country code, like +1 201 555 0123.'),
  invalidUsNumber: text('Enter a US mobile number with its area code, like (201) 555-0123.'),
  phoneRejected: text('We can’t text this number. Try another mobile number.'),
  alreadyEnrolled: text('This account already has sign-in codes. Go back and sign in again.'),
  tooManyTries: text('That was a lot of tries. Wait a few minutes, then try again.'),
  tooManyTexts: text('You’ve asked for several codes. Wait a few minutes, then ask again.'),
  textLimit: text('You’ve asked for several codes.'),
  sendFailed: text('We couldn’t send the text. Please try again in a moment.'),
  sendUnconfirmed: text('Your text may be on its way. If a code arrives, enter it here.'),
  resendUnconfirmed: text('We’re not sure the new text was sent. Any code you already have may still work.'),
  resendNote: text('Texts can take a minute. If none comes, go back and start again.'),
  verifyFailed: text('We couldn’t check that code. Enter it again, or ask for a new one.'),
  unavailable: text('Sign-in codes aren’t working right now. Please try again in a moment.'),
  resendNotReady: text('We’ve just sent you a text. Wait a moment before you ask for another.'),
  unreachable: text('We couldn’t reach the server. Check your connection and try again.'),
  failed: text('That didn’t work. Please try again.'),
} as const

/** While a wait runs; {time} is a clock such as "0:45". */
export const WAIT_TEXTS = {
  tryAgain: text('You can try again in {time}.'),
  requestAnother: text('You can request another text in {time}.'),
  requestFirst: text('You can request a text in {time}.'),
} as const

/** Replacing a lost phone. */
export const RECOVERY_TEXTS = {
  alreadyOpen: text(
    'A recovery request is already open. Use the code you saved, or cancel that request from our email and start again.',
  ),
  tooManyTries: text('That was a lot of tries. Wait a few minutes, then try again.'),
  couldNotStart: text('Recovery couldn’t be started. Please try again.'),
  requestFailed: text('We couldn’t send the recovery email. Please try again.'),
  invalidCode: text('That isn’t a complete recovery code. Copy all 43 characters and paste them here.'),
  expiredCode: text('This recovery code has expired. Go back to start a new request.'),
  expiredRequest: text('Your recovery request has expired. You can start a new one.'),
  statusFailed: text('We couldn’t check your request. Please try again in a moment.'),
  noLongerAvailable: text('This request can’t be finished right now. Check its status to see why.'),
  completionFailed: text('We couldn’t finish your recovery. Please try again.'),
  copied: text('Code copied. Keep it somewhere safe.'),
  copyFailed: text('Copying didn’t work here. Select the code and copy it yourself.'),
} as const

/** How a recovery request ended. */
export const RECOVERY_ENDINGS = {
  completed: text('All done. Your new phone is set up.'),
  denied: text('This request wasn’t approved. Contact support if you still need help.'),
  cancelled: text('This request was cancelled. Your phone on file hasn’t changed.'),
  expired: text('This request has expired. Your phone on file hasn’t changed.'),
} as const

/**
 * The shape that ENROLLMENT_TEXTS and SIGN_UP_TEXTS are checked against with satisfies. An entry
 * without a body, or with an extra property, fails to compile, yet the tables keep their exact
 * keys: ENROLLMENT_TEXTS.intro is known and a misspelled key is an error. Annotating them as
 * Record<string, DoorNotice> instead would accept any key and hide the typing mistake until the
 * screen came up without its text.
 */
export interface DoorNotice {
  /**
   * Stands on its own as a heading: the titles in both tables have no closing full stop and no
   * placeholder, so they need nothing but translation.
   */
  readonly title: string
  /**
   * Says what to do or expect, in full sentences. It may hold a placeholder, as accountExists does
   * with {email}, and the type string does not reveal that. Code that shows a DoorNotice of
   * unknown origin therefore has to be given the values along with it.
   */
  readonly body: string
}

/** The screens around adding a phone to an account that is already signed in. */
export const ENROLLMENT_TEXTS = {
  intro: {
    title: text('Let’s keep your account safe'),
    body: text(
      'Add your mobile phone to go on. It takes about a minute, and we only text you sign-in codes.',
    ),
  },
  graceIntro: {
    title: text('Add your phone before your next login'),
    body: text('It takes about a minute. From then on a short code proves that it’s really you.'),
  },
  starting: {
    title: text('Getting things ready'),
    body: text('One moment, we’re preparing your phone check.'),
  },
  ended: {
    title: text('Your session has ended'),
    body: text('Sign in again, then add your phone.'),
  },
  unavailable: {
    title: text('We couldn’t start the phone check'),
    body: text('Your account is fine. Please try again in a moment.'),
  },
  rateLimited: {
    title: text('Time for a short break'),
    body: text('That was a lot of tries. Wait a few minutes, then try again.'),
  },
  alreadyEnrolled: {
    title: text('Your phone is already set up'),
    body: text('Sign out and sign in again to use it.'),
  },
  storage: {
    title: text('Your phone is set up, but this browser can’t keep you signed in'),
    body: text('Enable cookies or turn off Private Browsing, then sign in again.'),
  },
} as const satisfies Record<string, DoorNotice>

/** After a sign-up whose account has to be entered through the sign-in page. */
export const SIGN_UP_TEXTS = {
  accountExists: {
    title: text('You already have an account'),
    body: text('Sign in with {email} and your password.'),
  },
  accountReady: {
    title: text('Your account is ready'),
    body: text('Sign in once to finish setting it up.'),
  },
} as const satisfies Record<string, DoorNotice>
