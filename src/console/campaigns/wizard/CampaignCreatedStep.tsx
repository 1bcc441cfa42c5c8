/*
 * Closes the creation of a campaign by telling the host what state it is in and offering the next
 * actions. The campaign comes in as a prop, and the host's scheduled sessions are read here to
 * find the one linked to it. Both go into one function that picks the sentence after the title.
 * The campaign's link then decides which buttons appear, and each button hands control back
 * through a callback.
 */
import { Check, Pencil, Share2 } from 'lucide-react'
import type { AnyRecord } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { useHostScheduledSessions } from '@/dashboard/sessions/useHostScheduledSessions'
import { text, useTranslation } from '@/lib/language/translate'
import { isDraftEvent } from '@/public/model/event-state/eventQuestions'
import { linkedSessionId } from '@/public/model/landing/eventPage'
import { CampaignLinkCopyButton, CampaignLinkOpenButton } from '../CampaignLinkCopyButton'
import { type Campaign, campaignLinkOf, campaignTitleOf } from '../record/campaign'

interface CampaignCreatedStepProps {
  event: Campaign
  onClose: () => void
  onCreateAnother: () => void
  onShare: (campaign: Campaign) => void
  onEdit: (campaign: Campaign) => void
}

/**
 * The first condition that holds wins, so the order ranks what stands in a visitor's way: a draft
 * with a cancelled session is described as a draft only. Each text continues the campaign's title,
 * which is why it starts with a lower-case "is".
 */
function describeOutcome(event: Campaign, session?: AnyRecord): string {
  if (isDraftEvent(event))
    return text('is saved as a draft. Only you and your team can open its page until you publish it.')
  if (event.status === 'cancelled') return text('is saved, and its page is closed to visitors.')
  // Without a session, because the list is still loading or has no match, this test is passed over
  // and the linked id alone decides. The sentence can therefore change once the sessions arrive.
  if (session?.status === 'cancelled')
    return text('is published, but nobody can register, because its session has been cancelled.')
  return event.linked_meeting_id
    ? text('is published. Share the event landing page link, or keep polishing the page.')
    : text('is published, but nobody can register until you link a session to it.')
}

/** What became of a new campaign, and what can be done with it next. */
export function CampaignCreatedStep({
  event,
  onClose,
  onCreateAnother,
  onShare,
  onEdit,
}: CampaignCreatedStepProps) {
  const t = useTranslation()
  // An empty link hides the copy, open and share buttons together, and the edit button, which
  // stays, changes its label to say that editing is how to continue.
  const url = campaignLinkOf(event)
  const { data: sessions = [] } = useHostScheduledSessions()
  // The default empty list makes this undefined on the first render if nothing is cached; the
  // render that brings the sessions looks again.
  const session = sessions.find(({ id }) => id === linkedSessionId(event))
  return (
    <>
      <div className="m-auto flex w-full max-w-2xl flex-col items-center gap-4 overflow-y-auto py-6 text-center motion-safe:animate-rise">
        <span className="grid size-14 shrink-0 place-items-center rounded-full border border-success/30 bg-success/12 text-success">
          <Check aria-hidden className="size-7" />
        </span>
        <h3 className="text-2xl font-semibold">{t('Campaign created')}</h3>
        <p className="text-sm text-balance text-muted-foreground wrap-anywhere">
          <strong className="text-foreground">{campaignTitleOf(event)}</strong>{' '}
          {t(describeOutcome(event, session))}
        </p>
        <div className="w-full rounded-xl border bg-card p-4 text-sm">
          <p className="text-xs text-muted-foreground">{t('Campaign link')}</p>
          {url ? (
            <p className="mt-1 font-mono break-all">{url}</p>
          ) : (
            t('Campaign link will be available once the campaign is fully saved.')
          )}
        </div>
        <div className="flex flex-wrap justify-center gap-2">
          {url && (
            <>
              <CampaignLinkCopyButton url={url} label={t('Copy Link')} />
              <CampaignLinkOpenButton url={url} label={t('Open Page')} />
              <Button variant="outline" onClick={() => onShare(event)}>
                <Share2 aria-hidden />
                {t('Share Tools')}
              </Button>
            </>
          )}
          <Button variant="outline" onClick={() => onEdit(event)}>
            <Pencil aria-hidden />
            {url ? t('Edit Campaign') : t('Edit Campaign to Continue')}
          </Button>
        </div>
      </div>
      <DialogFooter>
        <Button variant="ghost" onClick={onCreateAnother}>
          {t('Create Another Campaign')}
        </Button>
        <Button onClick={onClose}>{t('Done')}</Button>
      </DialogFooter>
    </>
  )
}
