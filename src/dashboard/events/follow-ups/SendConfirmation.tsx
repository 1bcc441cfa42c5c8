/*
 * Asks the host to confirm a campaign and shows its subject, its audience and how many people that
 * makes. The figures are worked out from the props at every render, and nothing is sent or stored
 * here: the parent does the sending in onConfirm. They are a preview, because sendFollowUpCampaign
 * reads the campaign and the registrations again and may find other numbers.
 */
import { Alert } from '@/components/ui/Alert'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/components/ui/AlertDialog'
import { useTranslation } from '@/lib/language/translate'
import type { EventAttendee } from '../attendees/attendee'
import { audienceLabel, type FollowUpCampaign, recipientsOf } from './campaign'
import { wasReached } from './sendFollowUpCampaign'

interface SendConfirmationProps {
  campaign: FollowUpCampaign
  /**
   * All registrants of the webinar. The segment is cut out of them below.
   */
  attendees: readonly EventAttendee[]
  onConfirm: () => void
  /**
   * The dialog is open for as long as it is rendered, so the parent has to stop rendering it here.
   */
  onClose: () => void
}

/** Says who will get a campaign before it goes out. */
export function SendConfirmation({ campaign, attendees, onConfirm, onClose }: SendConfirmationProps) {
  const t = useTranslation()
  // The same filter as in the send. An audience key that AUDIENCES doesn't hold gives nobody, and
  // with a count of 0 the confirm button is disabled.
  const segment = recipientsOf(campaign.target_audience, attendees)
  const count = segment.length
  // These people are still part of count. With 5 in the segment and 2 reached, the button says 5,
  // the note says 2, and 3 mails are left to go out.
  const reached = segment.filter((one) => wasReached(one, campaign.id)).length
  const sendLabel = t(count === 1 ? 'Send to {count} recipient' : 'Send to {count} recipients', { count })
  return (
    <AlertDialog open onOpenChange={onClose}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>{t('Send follow-up emails?')}</AlertDialogTitle>
        </AlertDialogHeader>
        <dl className="grid grid-cols-[auto_1fr] gap-x-3 gap-y-1.5 text-sm wrap-anywhere">
          <dt className="text-muted-foreground">{t('Subject:')}</dt>
          <dd>{campaign.email_subject || t('(no subject)')}</dd>
          <dt className="text-muted-foreground">{t('Audience:')}</dt>
          <dd>
            {audienceLabel(t, campaign.target_audience)} -{' '}
            {t(count === 1 ? '{count} recipient' : '{count} recipients', { count })}
          </dd>
        </dl>
        {count === 0 ? (
          <Alert>
            {t(
              'No registrants match this audience segment. Choose a different audience or add registrants first.',
            )}
          </Alert>
        ) : (
          <AlertDialogDescription className="text-warning">
            {t('This will send real emails immediately and cannot be undone.')}
          </AlertDialogDescription>
        )}
        {reached > 0 && (
          <p className="text-sm text-muted-foreground">
            {t('Already sent to {count} of them. Nobody gets it twice.', { count: reached })}
          </p>
        )}
        <AlertDialogFooter>
          <AlertDialogCancel>{t('Cancel')}</AlertDialogCancel>
          <AlertDialogAction disabled={count === 0} onClick={onConfirm}>
            {count === 0 ? t('No recipients') : sendLabel}
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
