/*
 * Keeps the state behind the sharing dialog: a draft of the fields, the link as last saved, and
 * whether that link still has to be copied by hand. A save hands the changes to `onSave`, reads
 * token and expiry from the answer, and holds them as the saved link until the recording itself
 * changes. The address offered for copying is built from that saved link, so a newly typed expiry
 * counts after it is stored. A save that also copies closes the dialog once the link is on the
 * clipboard; otherwise the dialog stays open with a message.
 */
import { useState } from 'react'
import { type AnyRecord, textOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { useDraft } from '@/components/forms/useDraft'
import { useStillWanted } from '@/lib/async/useStillWanted'
import { text, useTranslation } from '@/lib/language/translate'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import { toast } from '@/lib/toasts/toast'
import { isPastExpiry, type Recording } from '../../record/recording'
import { recordingShareUrl, shareSettingsFromResponse, shareTokenFromResponse } from '../shareLinks'
import { useBriefly } from '../useBriefly'
import { endOfLastDay, lastDayOf, type SharingForm } from './saveSharing'

/** The link as the server has it. */
type SavedLink = Pick<Recording, 'share_token' | 'access_type' | 'expires_at'>

/**
 * The stored expiry is reduced to a calendar day, which `shareUpdateOf` turns back into the end of
 * that day when it is edited. Null stays null.
 */
const formOf = ({ title, access_type, expires_at, download_enabled }: Recording): SharingForm => ({
  name: title,
  access_type,
  expires_at: expires_at && lastDayOf(expires_at),
  download_enabled,
})

/** The answer of a save is shown until the recording itself changes. */
function useSavedLink({
  share_token,
  access_type,
  expires_at,
}: Recording): [SavedLink, (saved: SavedLink) => void] {
  // Null joins as nothing, so a private recording without token or expiry gives `,private,`.
  const facts = [share_token, access_type, expires_at].join()
  const [answered, setAnswered] = useState<{ over: string; link: SavedLink } | null>(null)
  // Set while rendering, so React renders again before the outdated answer reaches the screen.
  // `over` comes from the render in which the save began: if the recording has changed by the time
  // the answer arrives, the recording wins.
  if (answered && answered.over !== facts) setAnswered(null)
  return [
    answered?.link ?? { share_token, access_type, expires_at },
    (link) => setAnswered({ over: facts, link }),
  ]
}

/** One opening of the sharing dialog. Fields that the user has not touched follow the recording. */
export function useSharingForm(
  recording: Recording,
  onSave: (edits: Partial<SharingForm>) => Promise<AnyRecord>,
  onClose: () => void,
) {
  const t = useTranslation()
  const draft = useDraft(formOf(recording))
  const form = draft.values
  const [saved, setSaved] = useSavedLink(recording)
  const [needsCopy, setNeedsCopy] = useState(false)
  const [isCopied, showCopied] = useBriefly()
  const saves = useStillWanted()

  // Both sides must be shared. Choosing private withdraws the link at once, while opening a
  // private recording offers no link before it is saved.
  const isShared = saved.access_type !== 'private' && form.access_type !== 'private'
  const isExpired = isShared && isPastExpiry(saved.expires_at)
  const link = isShared && !isExpired ? recordingShareUrl({ token: saved.share_token }) : null

  function edit(changes: Partial<SharingForm>) {
    draft.edit(changes)
    if (changes.access_type) setNeedsCopy(false)
  }

  async function copy() {
    if (isPastExpiry(saved.expires_at)) {
      toast.error(
        t(
          'This share link has expired. Clear the expiration date or choose a future date, then save to reactivate it.',
        ),
      )
    } else if (link && (await copyTextWithFallback(link))) {
      showCopied()
      setNeedsCopy(false)
      toast.success(t('Share link copied'))
    } else toast.error(t('Could not copy to clipboard. Select and copy the link above.'))
  }

  /** Returns whether the saved link is on the clipboard, and says why not. */
  async function copySaved(
    { share_token, expires_at }: SavedLink,
    copiedBefore: string | null,
    signal: AbortSignal,
  ) {
    // Built from the token in the answer. If it equals the address copied at the click, the
    // clipboard is not asked again; a new token gives another address and needs a second copy.
    const address = recordingShareUrl({ token: share_token })
    if (isPastExpiry(expires_at)) {
      toast.error(
        t(
          'Sharing was saved, but this link is already expired. Clear the expiration date or choose a future date.',
        ),
      )
    } else if (!address) {
      toast.error(t('Sharing was saved, but the share link could not be generated. Please try again.'))
    } else if (address === copiedBefore || (await copyTextWithFallback(address))) {
      toast.success(t('Sharing saved and link copied'))
      return true
    } else if (!signal.aborted) {
      setNeedsCopy(true)
      toast.info(t('Sharing is now active. Tap Copy to copy your share link.'))
    }
    return false
  }

  async function store(andCopy: boolean) {
    // Thrown before the clipboard or the server is touched.
    if (andCopy && isPastDay(form.expires_at))
      throw new Error(text('Clear the past expiration date or choose a future date before copying the link.'))
    const signal = saves.begin()
    setNeedsCopy(false)
    // Browsers allow a copy during the click, and often no longer after a request.
    const copiedBefore = andCopy && link && (await copyTextWithFallback(link)) ? link : null
    // Another tab or a colleague may have changed the access meanwhile. A copied link must open
    // for the people that the form names.
    const changes = { ...draft.changes }
    if (changes.name) changes.name = changes.name.trim()
    if (andCopy) changes.access_type = form.access_type
    const answer = await onSave(changes)
    if (signal.aborted) return
    // The default applies when the answer has no `expiresAt` at all. A null there means that the
    // date was cleared, and must not bring back the day in the form.
    const { expiresAt = form.expires_at } = shareSettingsFromResponse(answer)
    const share_token = shareTokenFromResponse(answer, saved.share_token)
    const next = { share_token, access_type: form.access_type, expires_at: textOf(expiresAt) || null }
    // Stored before the copy is tried, so that a refused copy leaves the new link in the dialog to
    // be copied by hand.
    setSaved(next)
    const isDone = !andCopy || (await copySaved(next, copiedBefore, signal))
    if (isDone && !signal.aborted) onClose()
  }
  const saving = useAction(store, { failed: t('Failed to save sharing settings.') })

  return {
    form,
    edit,
    link,
    isExpired,
    isSaving: saving.isBusy,
    isCopied,
    needsCopy,
    copy,
    // A name of nothing but blanks stops the save without a message.
    save: (andCopy = false) => form.name.trim() && void saving.run(andCopy),
  }
}

/**
 * A day is past when its end is past, so today can still be chosen.
 */
const isPastDay = (day: string | null) => day !== null && isPastExpiry(endOfLastDay(day))

export type Sharing = ReturnType<typeof useSharingForm>
