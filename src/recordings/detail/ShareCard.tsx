/*
 * Shows whether a part's link is on and lets its owner switch, copy, open or configure it.
 * Switching, copying and opening share one update function, which sends the change and merges the
 * answer into the cached parts. The card keeps no copy of the access state: the switch and the
 * text follow the recording prop, so they change when the merged or re-read data arrives. The
 * settings dialog saves in its own way but ends in the same merge.
 */
import { Check, ExternalLink, Link2, Settings2 } from 'lucide-react'
import { useId, useState } from 'react'
import { type AnyRecord, recordOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { Spinner } from '@/components/ui/Spinner'
import { Switch } from '@/components/ui/Switch'
import { useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { Recording } from '../record/recording'
import { type ShareUpdate, updateRecordingShare } from '../record/recordingRequests'
import { ACCESS_LEVELS, describeAccess } from '../sharing/accessLevels'
import { RecordingSharingDialog } from '../sharing/settings/RecordingSharingDialog'
import { saveSharing } from '../sharing/settings/saveSharing'
import { useBriefly } from '../sharing/useBriefly'
import { copyShareLink, openPublicRecordingPage, type SharedPart } from './partSharing'
import type { RecordingParts } from './useRecordingParts'

/** The owner's switch for a part's link, and what is done with the link. */
export function ShareCard({
  recording,
  capture: { parts, applyAnswer },
}: {
  recording: Recording
  capture: RecordingParts
}) {
  const t = useTranslation()
  const switchId = useId()
  const [isCopied, showCopied] = useBriefly()
  const [hasSettings, setHasSettings] = useState(false)
  // Merges the answer into the cache without waiting for the re-read, then returns it, because
  // copyShareLink takes a newly made token from that answer.
  function applyShareUpdate(answer: AnyRecord) {
    void applyAnswer(answer)
    return answer
  }
  const updateShare = (update: ShareUpdate) =>
    updateRecordingShare(recording.id, update).then(applyShareUpdate)
  // The link names a part just when there are several. With one part partId is null; with three it
  // is the id of the shown recording.
  const part = { recording, partId: parts.length > 1 ? recording.id : null, updateShare }
  // Takes the part as an argument, so one run works from the same snapshot from start to finish
  // even if the card renders again meanwhile.
  const copy = useAction(
    async (asked: SharedPart) => {
      await copyShareLink(asked)
      // The snapshot dates from the click, so it still says private after copyShareLink has made
      // the recording public. That is how this line tells that the copy has changed the access;
      // for a recording that was already shared, no extra message is needed.
      if (asked.recording.access_type !== 'private') return
      // A link that opened only for signed-in viewers does so again.
      const level = recordOf(asked.recording.shareSettings).requiresAuth ? 'registered' : 'public'
      // With requiresAuth set, the toast describes the registered level; without it, the public
      // level.
      toast.success(t(ACCESS_LEVELS[level].description))
    },
    { onDone: showCopied },
  )
  const publish = useAction(async (isPublic: boolean) => {
    await updateShare({ isPublic })
    // The change is already saved here. Switching on a link past its expiry therefore gives an
    // error toast about the date, although the switch itself has worked. Switching off is never
    // answered with that error.
    if (isPublic && recording.expired)
      toast.error(
        t(
          'Sharing was saved, but this link is already expired. Clear the expiration date or choose a future date.',
        ),
      )
    else toast.success(isPublic ? t('The share link is on.') : t('The share link is off.'))
  })
  // One view has its own sentence, so that translations can treat the singular apart. The card
  // leaves the count out when it is 0.
  const views = recording.view_count === 1 ? t('1 view') : t('{count} views', { count: recording.view_count })
  // The check mark replaces the link icon while useBriefly reports a recent copy; a spinner takes
  // the place of both while a copy runs.
  const linkIcon = isCopied ? <Check aria-hidden className="text-success" /> : <Link2 aria-hidden />
  return (
    <Card className="flex flex-wrap items-center gap-x-6 gap-y-3 p-4">
      <div className="flex min-w-0 flex-1 basis-64 items-center gap-3">
        <Switch
          id={switchId}
          checked={recording.access_type !== 'private'}
          disabled={publish.isBusy}
          onCheckedChange={(isOn) => void publish.run(isOn)}
        />
        <div>
          <label htmlFor={switchId} className="text-sm font-medium">
            {t('Share link')}
          </label>
          <p className="text-xs text-muted-foreground">
            {recording.expired && recording.access_type !== 'private'
              ? t('This share link has expired.')
              : t(describeAccess(recording))}
            {recording.view_count > 0 && ` · ${views}`}
          </p>
        </div>
      </div>
      <div className="flex flex-wrap gap-1">
        <Button variant="outline" size="sm" disabled={copy.isBusy} onClick={() => void copy.run(part)}>
          {copy.isBusy ? <Spinner /> : linkIcon}
          <span aria-live="polite">{isCopied ? t('Copied!') : t('Copy Share Link')}</span>
        </Button>
        <Button variant="ghost" size="sm" onClick={() => void openPublicRecordingPage(part)}>
          <ExternalLink aria-hidden />
          {t('Public page')}
        </Button>
        <Button variant="ghost" size="sm" onClick={() => setHasSettings(true)}>
          <Settings2 aria-hidden />
          {t('Sharing Settings')}
        </Button>
      </div>
      <RecordingSharingDialog
        isOpen={hasSettings}
        recording={recording}
        onClose={() => setHasSettings(false)}
        onSave={(form) => saveSharing(recording, form).then(applyShareUpdate)}
      />
    </Card>
  )
}
