/*
 * Draws one campaign as a card: a layout preview, its badges, date and seats, and a row of
 * buttons. The closing label is worked out once per render and used twice: the badge shows it in
 * place of the publish state, and the seat line disappears while it is set. Duplicate and Template
 * run at once through the shared actions, while Edit, Share, Attribution and Delete only tell the
 * parent which kind was asked for. Nothing is therefore deleted from within the card.
 */
import {
  BookmarkPlus,
  CalendarDays,
  ChartColumn,
  Copy,
  Pencil,
  Share2,
  Trash2,
  TriangleAlert,
  Users,
} from 'lucide-react'
import { type AnyRecord, textOf } from '@protocol/fields'
import { TableRowAction } from '@/components/tables/TableRowAction'
import { Badge } from '@/components/ui/Badge'
import { Card } from '@/components/ui/Card'
import { text, useTranslation } from '@/lib/language/translate'
import { formatLongDayTime } from '@/lib/time/formats'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { mergeEventPageWithSession } from '@/public/model/event-state/eventPageRecord'
import { isDraftEvent, isPastScheduledEnd } from '@/public/model/event-state/eventQuestions'
import { readPageStart } from '@/public/model/event-state/readEventStart'
import { CampaignLinkOpenButton } from '../CampaignLinkCopyButton'
import { type Campaign, campaignLayoutOf, campaignLinkOf, campaignTitleOf, seatsOf } from '../record/campaign'
import { findPublishState, layoutNameOf, wordsOf } from '../record/catalog'
import { LandingLayoutPreview } from '../wizard/LandingLayoutPreview'
import type { CampaignActions } from './useCampaigns'

/** What has become of the event, where nobody can register any more; null while the campaign's own state says it all. */
function describeClosedEvent(campaign: Campaign, session?: AnyRecord) {
  // Campaign and session become one record first, so that the state and the date check below judge
  // the same event.
  const event = mergeEventPageWithSession(campaign, session)
  const { is_cancelled, is_ended, lifecycle, state, label } = computeEventPageState(event)
  // Comes before the date check, so a cancelled event whose date has also passed keeps its own
  // label and doesn't read "Date passed".
  if (is_cancelled || is_ended || state === 'registration_closed') return label
  // A recurring session or an evergreen campaign outlives its scheduled end, so a past date must
  // not close it. Without a session only the format decides.
  const goesOn = session?.recurringEvent === true || campaign.format === 'evergreen'
  // Only a published event can be missed; a draft with an old date keeps its draft badge. For
  // example, a published "live" campaign whose end was yesterday gives "Date passed", but the same
  // campaign with the format "evergreen" gives null.
  const isMissed = lifecycle === 'published' && !goesOn && isPastScheduledEnd(event)
  return isMissed ? text('Date passed') : null
}

/**
 * A closing label wins over everything else here: with one, neither the publish state nor its
 * tooltip is shown. The label arrives untranslated and goes through t in the badge.
 */
function StatusBadge({ campaign, closed }: { campaign: Campaign; closed: string | null }) {
  const t = useTranslation()
  if (closed) return <Badge variant="secondary">{t(closed)}</Badge>
  const status = textOf(campaign.status)
  // An empty status is looked up as "draft". One outside the catalog, such as "live", finds no
  // state: the badge then has no tooltip, and its label is made from the status word itself by
  // wordsOf.
  const state = findPublishState(status)
  // The warning colour and the icon follow this check and not the state found above, so the two
  // must agree on what a draft is.
  const isDraft = isDraftEvent(campaign)
  // Counts only when the campaign is no draft. Any status but "cancelled" gets the success look,
  // also one that the catalog doesn't know.
  const openLook = status === 'cancelled' ? 'destructive' : 'success'
  return (
    <Badge variant={isDraft ? 'warning' : openLook} title={state && t(state.description)}>
      {isDraft && <TriangleAlert aria-hidden />}
      {t(state?.label ?? wordsOf([], status))}
    </Badge>
  )
}

interface CampaignCardProps {
  campaign: Campaign
  /** The session that the campaign leads to. */
  session?: AnyRecord
  /**
   * Used for the layout preview alone; the rest of the card doesn't depend on it.
   */
  brandKit?: AnyRecord
  /**
   * The busy flags belong to the actions and not to a card. Cards that get the same object all
   * have their Duplicate button disabled while one of them is copying.
   */
  actions: CampaignActions
  /**
   * Called with the kind of view that the user asked for. The card keeps no state of its own, so
   * the parent has to remember which campaign it was.
   */
  onOpen: (kind: 'edit' | 'share' | 'attribution' | 'delete') => void
}

/** One campaign: what it is, and all that can be done with it. */
export function CampaignCard({ campaign, session, brandKit, actions, onOpen }: CampaignCardProps) {
  const t = useTranslation()
  const { duplicate, saveAsTemplate } = actions
  // The layout is empty when the record names none. The badge then reads "Custom Layout", because
  // layoutNameOf finds no entry for it.
  const [title, layout] = [campaignTitleOf(campaign), campaignLayoutOf(campaign)]
  // Null means that neither the campaign nor its session has a limit above zero, which the card
  // words as unlimited capacity. With a campaign limit of 100, a session limit of 50 and 20 seats
  // taken, the total is 50 and the card says 30/50 seats left.
  const seats = seatsOf(campaign, session)
  // Worked out while rendering, with no timer here: a card that stays on screen past the end of
  // its event changes only at its next render.
  const closed = describeClosedEvent(campaign, session)
  return (
    <Card role="group" aria-label={title} className="flex gap-5 p-4">
      <div className="w-52 shrink-0 max-lg:hidden">
        <LandingLayoutPreview layoutId={layout} active brandKit={brandKit} />
      </div>
      <div className="flex min-w-0 flex-1 flex-col gap-1.5">
        <div className="flex flex-wrap items-center gap-2">
          <h4 className="line-clamp-2 font-semibold wrap-anywhere">{title}</h4>
          <StatusBadge {...{ campaign, closed }} />
          <Badge variant="outline">{t(layoutNameOf(layout))}</Badge>
        </div>
        <p className="line-clamp-2 text-sm text-muted-foreground wrap-anywhere">
          {textOf(campaign.description)}
        </p>
        <p className="flex flex-wrap gap-x-5 gap-y-1 text-xs text-muted-foreground tabular-nums">
          <span className="flex items-center gap-1.5">
            <CalendarDays aria-hidden className="size-3.5" />
            {formatLongDayTime(readPageStart(campaign, session)) || t('No date set')}
          </span>
          {!closed && (
            <span className="flex items-center gap-1.5">
              <Users aria-hidden className="size-3.5" />
              {seats ? t('{left}/{total} seats left', { ...seats }) : t('Unlimited capacity')}
            </span>
          )}
        </p>
        <div className="mt-auto flex flex-wrap gap-1.5 pt-2">
          <CampaignLinkOpenButton url={campaignLinkOf(campaign)} label={t('Preview')} size="sm" />
          <TableRowAction label={t('Edit')} icon={Pencil} alwaysShowLabel onClick={() => onOpen('edit')} />
          <TableRowAction label={t('Share')} icon={Share2} alwaysShowLabel onClick={() => onOpen('share')} />
          <TableRowAction
            label={t('Attribution')}
            icon={ChartColumn}
            alwaysShowLabel
            onClick={() => onOpen('attribution')}
          />
          <TableRowAction
            label={t('Duplicate')}
            icon={Copy}
            tone="ghost"
            alwaysShowLabel
            className="sm:ml-auto"
            disabled={duplicate.isBusy}
            onClick={() => duplicate.run(campaign)}
          />
          <TableRowAction
            label={t('Template')}
            title={t('Save as reusable template')}
            icon={BookmarkPlus}
            tone="ghost"
            alwaysShowLabel
            disabled={saveAsTemplate.isBusy}
            onClick={() => saveAsTemplate.run(campaign)}
          />
          <TableRowAction
            label={t('Delete')}
            icon={Trash2}
            tone="danger"
            alwaysShowLabel
            onClick={() => onOpen('delete')}
          />
        </div>
      </div>
    </Card>
  )
}
