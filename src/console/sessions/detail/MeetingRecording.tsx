/*
 * Shows what a viewer can do with a meeting's recording: a watch button for each part, and
 * download and share buttons when one file stands for the whole meeting. Pressing a part keeps it
 * in state, which opens the player, and closing the player sets that state back to null. Sharing
 * goes through a hook that holds the share token in a ref, publishes the recording only while no
 * token is held, and hands back the address for the field under the buttons. Download and copy
 * each run as an action whose busy flag disables its button.
 */
import { useQueryClient } from '@tanstack/react-query'
import { Check, Download, Link2, Play } from 'lucide-react'
import { useRef, useState } from 'react'
import { type AnyRecord, idText, isRecord, listOf, recordOf, textOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { useStillWanted } from '@/lib/async/useStillWanted'
import { text, useTranslation } from '@/lib/language/translate'
import { downloadRecordingFile, showDownloadOutcome } from '@/recordings/files/downloads'
import { RecordingVideoPlayer } from '@/recordings/player/RecordingVideoPlayer'
import { namesIn } from '@/recordings/record/namesIn'
import { isPastExpiry } from '@/recordings/record/recording'
import { LIBRARY_KEY } from '@/recordings/record/recordingRequests'
import { LinkField } from '@/recordings/sharing/LinkField'
import { copyRecordingShareLink, publishRecordingShare } from '@/recordings/sharing/shareLinks'
import { useBriefly } from '@/recordings/sharing/useBriefly'
import type { MeetingHistorySession } from '../history/historyRequests'
import { sessionTitleOf } from '../history/sessionLabels'

const LINK_EXPIRED = text(
  'This share link has expired. Update its expiration in Recording Sharing settings before sharing.',
)

/** Copies the recording's link. A private recording is made public for it; a shared one keeps who may watch. */
function useShareLink(session: MeetingHistorySession) {
  const t = useTranslation()
  const cache = useQueryClient()
  const [address, setAddress] = useState('')
  const [isCopied, showCopied] = useBriefly()
  const copies = useStillWanted()
  const settings = recordOf(session.shareSettings)
  // All three have to agree before an existing link counts. A missing `isPublic` on the session
  // itself does not object, only an explicit false does, while the one in the settings must be
  // truthy.
  const wasShared =
    Boolean(settings.isPublic) && session.isPublic !== false && session.access_type !== 'private'
  // A ref, so that a second press finds the token which the first one published without waiting
  // for a render. An empty token becomes null here, because `isAlreadyActive` below tests against
  // null.
  const activeToken = useRef((wasShared && textOf(session.shareToken)) || null)

  // Publishes on the first need and then answers from the ref. If publishing rejects, the ref
  // stays null and the next press tries again.
  async function ensureToken() {
    if (activeToken.current) return activeToken.current
    activeToken.current = await publishRecordingShare({ recordingId: idText(session.recordingId) })
    // Publishing changes how the recording is shared, so cached library data is marked stale. It
    // is not awaited, to let the copying go on at once.
    void cache.invalidateQueries({ queryKey: LIBRARY_KEY })
    return activeToken.current
  }

  async function copyMeetingShareLink() {
    // Comes before anything is begun or published, so an expired link changes nothing and only
    // shows the message.
    if (isPastExpiry(settings.expiresAt)) throw new Error(LINK_EXPIRED)
    // `isCurrent` reads this signal each time it is asked, which lets the copy step learn midway
    // that its result is no longer wanted.
    const signal = copies.begin()
    try {
      const copied = await copyRecordingShareLink({
        ensureToken,
        existingToken: activeToken.current,
        isAlreadyActive: activeToken.current !== null,
        isCurrent: () => !signal.aborted,
      })
      setAddress(copied ?? '')
      showCopied()
    } catch (error) {
      // A failed copy may still carry the address on the error. It is then shown in the field to
      // be copied by hand, otherwise the field is emptied. The error is thrown again so that the
      // action reports it.
      setAddress(textOf(recordOf(error).shareUrl))
      throw error
    }
  }
  const copy = useAction(copyMeetingShareLink, {
    failed: t('Could not copy. Try right-clicking the link.'),
    showsErrorInPlace: true,
  })
  // Once an address is known, the hint that copying will make the recording public has to go, even
  // though the session still says it was private.
  return { address, isCopied, copy, isPrivate: !wasShared && !address }
}

/** What can be done with the recording of a meeting: watch its parts, download it, and as its owner share it. */
export function MeetingRecording({ session, isOwn }: { session: MeetingHistorySession; isOwn: boolean }) {
  const t = useTranslation()
  // The part in the player, or null while the player is closed.
  const [watched, setWatched] = useState<AnyRecord | null>(null)
  const { address, isCopied, copy, isPrivate } = useShareLink(session)
  const [recordingId, directUrl] = [idText(session.recordingId), textOf(session.recordingUrl)]
  const download = useAction(async () =>
    showDownloadOutcome(await downloadRecordingFile({ recordingId, directUrl })),
  )
  const listed = listOf(session.recordings).filter(isRecord)
  // Without listed parts, one is made up from the session's own id and address, so there is always
  // at least one watch button.
  const parts =
    listed.length > 0 ? listed : [{ id: recordingId, name: sessionTitleOf(session, t), fileUrl: directUrl }]
  // A webinar's link and download are those of its show, without the rehearsal.
  const ofShow = listed.filter(({ isBackstage }) => !isBackstage)
  // Counts the show's parts, or all listed ones if every part is a rehearsal. One show part with
  // two rehearsals gives 1 and passes; two rehearsals alone fall back to 2 and do not; an empty
  // list gives 0 and passes.
  const hasOnePart = (ofShow.length || listed.length) < 2
  // A clinic's recordings of several patients can only be shared and downloaded one by one.
  const hasOneFile = hasOnePart && (recordingId !== '' || directUrl !== '')
  // Publishing needs a recording id, so a session with only a direct address can be downloaded but
  // not shared.
  const canShare = isOwn && hasOneFile && recordingId !== ''
  const linkIcon = isCopied ? <Check aria-hidden /> : <Link2 aria-hidden />
  return (
    <div className="flex flex-col gap-2">
      <div className="flex flex-wrap gap-2 max-sm:*:grow">
        {parts.map((part, index) => (
          <Button key={index} variant={index === 0 ? 'default' : 'outline'} onClick={() => setWatched(part)}>
            <Play aria-hidden />
            {parts.length > 1 ? t('Watch part {number}', { number: index + 1 }) : t('Watch recording')}{' '}
            {session.isOfSeveral === true && (
              <span className="max-w-48 truncate font-normal">{namesIn(part.participants).join(', ')}</span>
            )}
          </Button>
        ))}
        {hasOneFile && (
          <Button variant="outline" disabled={download.isBusy} onClick={() => void download.run()}>
            <Download aria-hidden />
            {t('Download')}
          </Button>
        )}
        {canShare && (
          <Button variant="outline" disabled={copy.isBusy} onClick={() => void copy.run()}>
            {copy.isBusy ? <Spinner /> : linkIcon}
            {isCopied ? t('Copied') : t('Copy share link')}
          </Button>
        )}
      </div>
      {!hasOneFile && (
        <p className="text-xs text-muted-foreground">
          {t('Share and download each of these recordings by itself, under Recordings.')}
        </p>
      )}
      {canShare && isPrivate && (
        <p className="text-xs text-muted-foreground">
          {t(
            'This recording has no public link yet. Copying it makes one, and anyone with that link can watch.',
          )}
        </p>
      )}
      {address && <LinkField aria-label={t('Share link')} value={address} />}
      {copy.error && <Alert>{copy.error}</Alert>}
      <RecordingVideoPlayer isOpen={watched !== null} recording={watched} onClose={() => setWatched(null)} />
    </div>
  )
}
