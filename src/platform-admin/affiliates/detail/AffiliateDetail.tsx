/*
 * Shows one affiliate in full: figures in tiles, the form for their own commission rate, and the
 * histories of conversions, commissions and type changes. A single query loads the whole record,
 * and the sections below receive it, or its affiliate, as props. Until there is an affiliate, the
 * page shows a loading, error or not-found state beneath a heading that is there from the start.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft } from 'lucide-react'
import type { AffiliateRecord } from '@protocol/partners/affiliateAdmin'
import { describeFailure } from '@/components/actions/useAction'
import { formatCentsAsUsd } from '@/components/money/moneyTexts'
import { ReferralsStatCard } from '@/components/money/ReferralsCards'
import { askToLeave } from '@/lib/guards/waysOut'
import { useTranslation } from '@/lib/language/translate'
import { AdminActionButton } from '../../kit/controls'
import { AdminEmptyState, AdminErrorState, AdminLoadingState } from '../../kit/states'
import { AFFILIATE_KEYS, affiliatesApi } from '../affiliatesApi'
import { PanelHeading } from '../panelParts'
import { commissionOf, typeLabelOf } from '../table/affiliateColumns'
import { CommissionOverride } from './CommissionOverride'
import { CommissionEvents, Conversions, TypeHistory } from './histories'

/**
 * Active and blocked are separate flags: the first picks the status word, the second only adds a
 * note. An affiliate can therefore read as active with a note that the account is paused or
 * disabled.
 */
function Tiles({ affiliate }: { affiliate: AffiliateRecord }) {
  const t = useTranslation()
  const { pendingBalanceCents, lifetimeEarningsCents, isActive, isBlocked } = affiliate
  return (
    <div className="grid grid-cols-2 gap-4 @2xl:grid-cols-4 @4xl:grid-cols-[auto_repeat(4,1fr)]">
      <ReferralsStatCard
        className="col-span-full @4xl:col-span-1"
        label={t('Type')}
        value={t(typeLabelOf(affiliate))}
      />
      <ReferralsStatCard label={t('Commission')} value={commissionOf(affiliate)} />
      <ReferralsStatCard label={t('Pending')} value={formatCentsAsUsd(pendingBalanceCents)} />
      <ReferralsStatCard label={t('Lifetime')} value={formatCentsAsUsd(lifetimeEarningsCents)} />
      <ReferralsStatCard
        label={t('Status')}
        tone="green"
        value={isActive ? t('Active') : <span className="text-destructive">{t('Inactive')}</span>}
        note={isBlocked ? t('The account is paused or disabled') : undefined}
      />
    </div>
  )
}

/** One affiliate with their rate and their history. */
export function AffiliateDetail({ affiliateId, onBack }: { affiliateId: string; onBack: () => void }) {
  const t = useTranslation()
  // The id is in the key, so each affiliate has a cache entry of their own. The key starts with
  // the prefix of the affiliate lists, so invalidating that prefix also refreshes this page.
  const query = useQuery({
    queryKey: [...AFFILIATE_KEYS.lists, 'detail', affiliateId],
    queryFn: () => affiliatesApi.getAffiliateDetail(affiliateId),
  })
  // The empty default lets the lines below read the affiliate before any data has arrived.
  const { data: detail = {} } = query
  const { affiliate } = detail
  // Name and email joined by a dot. If one is missing, the other stands alone without a separator;
  // with neither, the text is empty.
  const who = [affiliate?.userId?.name, affiliate?.userId?.email].filter(Boolean).join(' · ')
  // Back passes onBack to askToLeave instead of calling it directly, so leaving goes through that
  // guard. The error state and the details don't exclude each other: when a later refetch fails,
  // the query keeps its earlier data, so the message appears above the record already loaded. Not
  // found needs a successful answer without an affiliate, so it never shows for a failed request.
  return (
    <>
      <div className="flex items-center gap-4 *:last:flex-1">
        <AdminActionButton icon={ArrowLeft} label={t('Back')} onClick={() => void askToLeave(onBack)} />
        <PanelHeading title={t('Affiliate Detail')} text={who} />
      </div>
      {query.isPending && <AdminLoadingState label={t('Loading your data…')} />}
      {query.isError && (
        <AdminErrorState
          label={describeFailure(t, query.error, t('Failed to load affiliate details'))}
          onRetry={query.refetch}
        />
      )}
      {query.isSuccess && !affiliate && <AdminEmptyState label={t('Affiliate not found')} />}
      {affiliate && (
        <>
          <Tiles affiliate={affiliate} />
          <CommissionOverride affiliate={affiliate} />
          <div className="grid items-start gap-4 @4xl:grid-cols-[2fr_3fr]">
            <Conversions detail={detail} />
            <CommissionEvents detail={detail} affiliateId={affiliateId} />
          </div>
          <TypeHistory detail={detail} />
        </>
      )}
    </>
  )
}
