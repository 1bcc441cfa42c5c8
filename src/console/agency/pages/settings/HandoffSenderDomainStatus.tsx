/*
 * Shows whether the saved sender address may be used, and which DNS records are still needed. The
 * component normalizes both addresses and asks the server only when they agree. It then passes the
 * state of the query to describeSenderDomain, a plain function that picks the status, the
 * explanation and the answer to rely on. The records and the fallback address are drawn from that
 * accepted answer alone.
 */
import { useQuery } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import type { HandoffSenderDomainCheck } from '@protocol/partners/agency'
import { agencyApi } from '@/lib/api/resources/agencyApi'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { AgencyButton } from '../../shell/pageParts'
import { DnsRecord } from './settingsParts'

/**
 * Keyed by the reason in the server's answer. A failed request borrows the first entry, and a
 * reason without an entry gets the general waiting text.
 */
const REASONS: Record<string, string> = {
  provider_unavailable: text('The email provider could not be reached. Try again in a moment.'),
  dns_pending: text('Add the records below, then refresh.'),
}
/**
 * A constant of its own, because the component compares the explanation with it to avoid saying
 * the same thing twice.
 */
const CHECKING = text('Checking the email provider…')

/**
 * Both addresses are expected trimmed and in lower case, since they are compared exactly.
 */
interface SenderFacts {
  saved: string
  draft: string
  isChecking: boolean
  hasFailed: boolean
  answer?: HandoffSenderDomainCheck
}

/** How the sender's domain stands. An answer counts only while it is about the address in the field. */
export function describeSenderDomain({ saved, draft, isChecking, hasFailed, answer }: SenderFacts) {
  const isUnsaved = saved !== draft
  // An answer is dropped if the request failed, if the field differs from the saved address, or if
  // it names another sender. A verified answer therefore stops counting as soon as the field is
  // edited, and counts again when the edit is undone.
  const check = !hasFailed && !isUnsaved && answer?.senderEmail === saved ? answer : undefined
  const isVerified = check?.status === 'Verified'
  // The order decides. An empty field comes first, so clearing a saved address explains the
  // default sender although the status reads Unsaved. Verified comes before checking, so a refresh
  // does not take the good news away.
  function explain() {
    if (!draft)
      return text(
        'Leave sender email blank to keep the Halvo From address. Saved sender name and reply-to still apply.',
      )
    if (isUnsaved)
      return text(
        'Save Handoff Email to check this sender domain. Unsaved sender details are not used for emails.',
      )
    if (isVerified)
      return text(
        'SPF/DKIM verified by the email provider. Handoff emails use {saved} unless the provider rejects the custom sender.',
      )
    if (isChecking) return CHECKING
    // Without an answer or a reason the lookup uses an empty key, finds nothing and falls through
    // to the waiting text.
    return (
      REASONS[hasFailed ? 'provider_unavailable' : (check?.reason ?? '')] ??
      text('Waiting for provider verification.')
    )
  }
  // Here the unsaved state comes first: a saved address with an emptied field is Unsaved, and only
  // two empty ones are Not configured.
  function statusNow() {
    if (isUnsaved) return text('Unsaved')
    if (!saved) return text('Not configured')
    return isVerified ? text('Verified') : text('Pending')
  }
  return { status: statusNow(), explanation: explain(), isVerified, check }
}

interface StatusProps {
  agencyAccountId?: string
  savedEmail: string
  draftEmail: string
}

/** Whether the mail provider lets hand-off mails come from the agency's own address. */
export function HandoffSenderDomainStatus({ agencyAccountId, savedEmail, draftEmail }: StatusProps) {
  const t = useTranslation()
  // A change of capitals or outer blanks alone does not count as an unsaved edit.
  const [saved, draft] = [savedEmail.trim().toLowerCase(), draftEmail.trim().toLowerCase()]
  // Needs an account and a saved address that matches the field. It switches the query on and also
  // shows the refresh button.
  const canCheck = Boolean(agencyAccountId && saved) && saved === draft
  const query = useQuery({
    queryKey: ['agencyHandoffSenderDomain', agencyAccountId, saved],
    queryFn: () => agencyApi.getHandoffSenderDomain<HandoffSenderDomainCheck>(),
    enabled: canCheck,
    retry: false,
    staleTime: 0,
    refetchOnWindowFocus: false,
  })
  // isFetching is also true during a refresh, when data is already there. canCheck keeps a request
  // still under way from showing once the field is edited.
  const isChecking = canCheck && query.isFetching
  const { status, explanation, isVerified, check } = describeSenderDomain({
    saved,
    draft,
    isChecking,
    hasFailed: query.isError,
    answer: query.data,
  })
  return (
    <div className="flex flex-col gap-2 border-t pt-4 text-sm text-muted-foreground">
      <p role="status">
        <span className={cn('font-medium', isVerified ? 'text-success' : 'text-foreground')}>
          {t('Sender domain verification: {status}', { status: t(status) })}
        </span>{' '}
        {isChecking && explanation !== CHECKING && t(CHECKING)}
      </p>
      <p className="wrap-anywhere">{t(explanation, { saved })}</p>
      {draft && !isVerified && (
        <p>
          {t('Until verified, emails use {address}, with your saved sender name and reply-to.', {
            address: check?.defaultFromEmail || t('the default Halvo address'),
          })}
        </p>
      )}
      <div className="flex flex-col gap-2 text-foreground empty:hidden">
        {check?.records.map(({ key, ...record }) => (
          <DnsRecord key={key} {...record} />
        ))}
        {canCheck && (
          <AgencyButton
            icon={RefreshCw}
            className="mt-2 self-start"
            disabled={isChecking}
            onClick={() => void query.refetch()}
          >
            {isChecking ? t('Checking…') : t('Refresh verification')}
          </AgencyButton>
        )}
      </div>
    </div>
  )
}
