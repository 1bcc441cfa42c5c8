/*
 * Runs one opening of the share dialog: it copies the link, mails the recap and tracks what the
 * user should see of both. Either path may publish the recording first through `ensureToken`, and
 * the token is kept so that a later step can reuse it. Checks that can refuse come before
 * publishing, since publishing changes who can watch. After a mail has gone out, a timer closes
 * the dialog.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { useForm } from '@/components/forms/useForm'
import { useBrandAppName } from '@/lib/branding/WhiteLabelBrandingProvider'
import { text, useTranslation } from '@/lib/language/translate'
import { isPastExpiry } from '../../record/recording'
import { copyRecordingShareLink, publishRecordingShare, recordingShareUrl } from '../shareLinks'
import { useBriefly } from '../useBriefly'
import {
  type MeetingSession,
  readRecipients,
  type Recap,
  recapExpiryOf,
  sendRecapMail,
  writeRecapMail,
} from './recapMail'

const SENT_SHOWN_MS = 2_000

export interface MeetingShareActions {
  onClose: () => void
  /** The recording has been made public. */
  onPublished?: () => void
}

type Content = Pick<Recap, 'message' | 'summary' | 'lines'> & { withRecording: boolean }

/** One opening of the dialog: copying the link and sending the recap. Both make the recording public. */
export function useMeetingShare(session: MeetingSession, { onClose, onPublished }: MeetingShareActions) {
  const t = useTranslation()
  const appName = useBrandAppName()
  // Keeps the token made here, because `session` may not carry it yet when the user copies or
  // sends again.
  const [madeToken, setMadeToken] = useState<string | null>(null)
  const form = useForm()
  const [isSent, setIsSent] = useState(false)
  const [isCopied, showCopied] = useBriefly()
  const sendOnce = useSendOnce('recap', sendRecapMail, () => {})
  const isOpen = useRef(true)
  // Calls the latest `onClose` without being a dependency, so a parent that passes a new function
  // on each render doesn't restart the closing timer.
  const close = useEffectEvent(onClose)
  useEffect(() => {
    // Set again on mount because React's strict mode runs the cleanup and the effect once more;
    // without this line the ref would stay false in an open dialog.
    isOpen.current = true
    return () => void (isOpen.current = false)
  }, [])
  useEffect(() => {
    // Cleared on unmount, so a dialog closed by hand within the two seconds isn't closed a second
    // time.
    const timer = isSent ? setTimeout(() => close(), SENT_SHOWN_MS) : undefined
    return () => clearTimeout(timer)
  }, [isSent])

  const existingToken = session.shareToken || madeToken

  // The token is stored and `onPublished` called after publishing has succeeded; if it fails, the
  // error goes to the caller and neither happens.
  async function ensureToken() {
    const token = await publishRecordingShare({ recordingId: session.recordingId, existingToken })
    setMadeToken(token)
    onPublished?.()
    return token
  }

  /** Asked first: a recording isn't made public for a link that opens for nobody. */
  function refuseExpired() {
    if (isPastExpiry(recapExpiryOf(session)))
      throw new Error(
        text(
          'This share link has expired. Update its expiration in Recording Sharing settings before sharing.',
        ),
      )
  }

  async function copyLink() {
    refuseExpired()
    // `madeToken` means that a first try has made the recording public, even if `session` doesn't
    // say so yet: the second press can copy during the click.
    const isAlreadyActive =
      madeToken !== null || (session.isPublic === true && session.access_type !== 'private')
    const isCurrent = () => isOpen.current
    if (await copyRecordingShareLink({ ensureToken, existingToken, isAlreadyActive, isCurrent })) showCopied()
  }
  const copying = useAction(copyLink, {
    showsErrorInPlace: true,
    failed: t('Could not copy to clipboard. Try selecting and copying the link manually.'),
  })

  async function send(typedRecipients: string, { withRecording, ...content }: Content) {
    // Recipients are checked before anything is published, so a typing mistake doesn't make the
    // recording public. One misspelled address stops the whole mail, even beside correct ones.
    const { recipients, misspelled } = readRecipients(typedRecipients)
    if (misspelled) {
      const sentence = text('Check {address}. It should look like name@example.com.')
      return form.report({ message: { text: sentence, vars: { address: misspelled } } })
    }
    if (recipients.length === 0) {
      const sentence = text('Enter at least one valid email address (e.g. {example}).')
      return form.report({ message: { text: sentence, vars: { example: 'alex@example.com' } } })
    }
    if (withRecording) refuseExpired()
    // Without the recording nothing is published, and the null link leaves the button out of the
    // mail.
    const link = withRecording ? recordingShareUrl({ token: await ensureToken() }) : null
    // Publishing takes time. If the dialog was closed meanwhile, the mail isn't sent.
    if (!isOpen.current) return
    // "Sent" is set after the request has succeeded; a failure leaves the form open with its
    // contents.
    await sendOnce(writeRecapMail(recipients, { ...content, session, link, appName }))
    setIsSent(true)
  }

  return {
    link: recordingShareUrl({ token: existingToken }),
    isCopied,
    form,
    isSent,
    copying,
    send: (recipients: string, content: Content) =>
      void form.run(() => send(recipients, content), text('Failed to send email.')),
  }
}
