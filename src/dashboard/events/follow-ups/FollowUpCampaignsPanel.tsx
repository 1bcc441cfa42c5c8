/*
 * Lists a webinar's follow-up campaigns with the size of each audience, and lets a host write,
 * edit, send and delete them. Data and actions come from a single useFollowUps call in the panel,
 * which passes them down to the list and its cards. The panel shows either the form or the list.
 * Sending takes two steps: a card's button only chooses the campaign, and the confirmation starts
 * the sending, whose progress then shows on that card.
 */
import { CircleCheck, MailPlus, Pencil, Plus, Send, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { describeFailure } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { Skeleton } from '@/components/ui/Skeleton'
import { useTranslation } from '@/lib/language/translate'
import type { EventAttendee } from '../attendees/attendee'
import { audienceLabel, AUDIENCES, type FollowUpCampaign, recipientsOf } from './campaign'
import { FollowUpCampaignForm, type FollowUpCampaignFormProps } from './FollowUpCampaignForm'
import { SendConfirmation } from './SendConfirmation'
import { useFollowUps } from './useFollowUps'

/**
 * Taken from the hook itself, so that the components below follow its result without a second
 * declaration.
 */
type Campaigns = ReturnType<typeof useFollowUps>

interface FollowUpCampaignsPanelProps extends Pick<FollowUpCampaignFormProps, 'onDirtyChange'> {
  /** The webinar's id. */
  folderId: string
}

/** The emails that a host sends to a webinar's registrants afterwards. */
export function FollowUpCampaignsPanel({ folderId, onDirtyChange }: FollowUpCampaignsPanelProps) {
  const t = useTranslation()
  const state = useFollowUps(folderId)
  // null shows the list, an empty object the form for a new campaign, and an object with a
  // campaign the form for editing it.
  const [form, setForm] = useState<{ campaign?: FollowUpCampaign } | null>(null)
  // If the campaign in the form has been deleted, the form stays open and becomes one for a new
  // campaign: a save then passes no id, which would point to something that is gone. For a new
  // campaign the result is undefined whichever way the comparison goes.
  const campaign = form?.campaign?.id === state.deletedId ? undefined : form?.campaign
  // The form closes only after the save has succeeded. A failed save skips the then and passes its
  // error on to the form, which stays open with what was typed.
  return (
    <section className="grid max-w-180 grid-cols-1 gap-4">
      <header className="flex flex-wrap items-center justify-between gap-3">
        <div>
          <h3 className="text-base font-semibold tracking-tight">{t('Follow-Up Campaigns')}</h3>
          <p className="text-sm text-muted-foreground">
            {t('Emails for registrants. Nothing is sent until you press “Send Now”.')}
          </p>
        </div>
        {!form && (
          <Button onClick={() => setForm({})}>
            <Plus aria-hidden />
            {t('New Campaign')}
          </Button>
        )}
      </header>
      <AudienceNumbers attendees={state.attendees.data} />
      {form ? (
        <FollowUpCampaignForm
          campaign={campaign}
          onSave={(fields) => state.save(fields, campaign?.id).then(() => setForm(null))}
          onCancel={() => setForm(null)}
          onDirtyChange={onDirtyChange}
        />
      ) : (
        <CampaignList state={state} onEdit={(campaign) => setForm({ campaign })} />
      )}
    </section>
  )
}

/**
 * Shows how many attendees each audience has. Until they are loaded there is a dash, because a 0
 * would say that nobody is in it.
 */
function AudienceNumbers({ attendees }: { attendees?: readonly EventAttendee[] }) {
  const t = useTranslation()
  return (
    <dl className="grid grid-cols-3 gap-4 rounded-xl border bg-card p-4 sm:grid-cols-5">
      {[...AUDIENCES].map(([key, { shortLabel }]) => (
        <div key={key}>
          <dt className="text-xs text-muted-foreground">{t(shortLabel)}</dt>
          <dd className="text-2xl font-semibold tabular-nums">
            {attendees ? recipientsOf(key, attendees).length : '–'}
          </dd>
        </div>
      ))}
    </dl>
  )
}

interface ListProps {
  state: Campaigns
  onEdit: (campaign: FollowUpCampaign) => void
}

/**
 * Needs both the campaigns and the attendees before it shows a list, since the confirmation is
 * handed the attendees.
 */
function CampaignList({ state, onEdit }: ListProps) {
  const t = useTranslation()
  const { campaigns, attendees, send } = state
  // The campaign that waits for the host's confirmation; null while no dialog is open.
  const [confirming, setConfirming] = useState<FollowUpCampaign | null>(null)
  // isLoadingError is true only when the first load failed. After a failed refetch the earlier
  // data is still there, and the list stays in view.
  const failed = [campaigns, attendees].filter((query) => query.isLoadingError)
  // One notice covers both queries. If both failed, it gives the error of the campaigns, and "Try
  // again" repeats only those that failed.
  if (failed[0]) {
    return (
      <NoticePanel
        severity="error"
        title={t('Could not load campaigns')}
        message={describeFailure(t, failed[0].error)}
      >
        <Button variant="outline" onClick={() => failed.forEach((query) => void query.refetch())}>
          {t('Try again')}
        </Button>
      </NoticePanel>
    )
  }
  // This has to come after the check for errors: a failed first load has no data either and would
  // leave the skeleton standing.
  if (!campaigns.data || !attendees.data) return <Skeleton className="h-20 rounded-xl" />
  if (campaigns.data.length === 0) {
    return (
      <EmptyState
        icon={MailPlus}
        title={t('No campaigns yet')}
        message={t('Thank those who came, and send the recording to those who missed it.')}
        className="rounded-xl border border-dashed"
      />
    )
  }
  // The dialog belongs to the list and not to a card, so there is one at most. Confirming passes
  // on just the id, by which the cards recognise the campaign being sent.
  return (
    <>
      <ul className="grid grid-cols-1 gap-3">
        {campaigns.data.map((campaign) => (
          <li key={campaign.id}>
            <CampaignCard campaign={campaign} state={state} onEdit={onEdit} onSend={setConfirming} />
          </li>
        ))}
      </ul>
      {confirming && (
        <SendConfirmation
          campaign={confirming}
          attendees={attendees.data}
          onConfirm={() => void send.run(confirming.id)}
          onClose={() => setConfirming(null)}
        />
      )}
    </>
  )
}

interface CampaignCardProps extends ListProps {
  campaign: FollowUpCampaign
  /**
   * Opens the confirmation; it does not send anything yet.
   */
  onSend: (campaign: FollowUpCampaign) => void
}

function CampaignCard({ campaign, state: { send, remove, progress }, onEdit, onSend }: CampaignCardProps) {
  const t = useTranslation()
  // A campaign without a count reads as sent to 0 people.
  const { id, name, status, sent_count: count = 0 } = campaign
  const audience = audienceLabel(t, campaign.target_audience)
  // busyWith holds the arguments of the running call, here the campaign's id, so the progress
  // shows on one card only.
  const isSending = send.busyWith?.[0] === id
  // While a campaign is being sent, "Send Now" is disabled on every card, but "Edit" only on the
  // one being sent. "Delete" is disabled there too, and on all cards while a deletion runs. A
  // status other than "sent" or "draft" gets neither a count nor a send button.
  return (
    <Card className="flex flex-wrap items-center gap-x-4 gap-y-3 p-4">
      <div className="min-w-0 flex-1 basis-56">
        <h4 className="font-medium wrap-anywhere">{name}</h4>
        <p className="text-sm text-muted-foreground">
          {status === 'sent'
            ? t('Target: {audience}', { audience })
            : t('Target: {audience} • Planned {hours}h after the event', {
                audience,
                hours: campaign.send_delay_hours ?? 0,
              })}
        </p>
      </div>
      {status === 'sent' && (
        <p className="flex items-center gap-1.5 text-sm text-success">
          <CircleCheck aria-hidden className="size-4" />
          {t(count === 1 ? 'Sent to {count} person' : 'Sent to {count} people', { count })}
        </p>
      )}
      {status === 'draft' && (
        <Button
          variant="outline"
          className="tabular-nums"
          disabled={send.isBusy}
          onClick={() => onSend(campaign)}
        >
          <Send aria-hidden />
          {isSending && progress ? t('Sent {done} of {total}…', progress) : t('Send Now')}
        </Button>
      )}
      <div className="ml-auto flex text-muted-foreground">
        <Button
          variant="ghost"
          size="icon"
          aria-label={t('Edit')}
          disabled={isSending}
          onClick={() => onEdit(campaign)}
        >
          <Pencil aria-hidden />
        </Button>
        <Button
          variant="ghost"
          size="icon"
          className="hover:text-destructive"
          aria-label={t('Delete')}
          disabled={isSending || remove.isBusy}
          onClick={() => void remove.run(id)}
        >
          <Trash2 aria-hidden />
        </Button>
      </div>
    </Card>
  )
}
