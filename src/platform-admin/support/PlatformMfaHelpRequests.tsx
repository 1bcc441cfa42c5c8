/*
 * Shows staff the requests for 2FA help in one chosen status and lets those who may write dismiss
 * a request or help the person. The page component holds the chosen status, which is part of the
 * query key, so each status has its own cached list. Rows only draw a request; the buttons come in
 * as children and call the actions from one shared hook. Each action calls the server first and
 * then invalidates the lists, so what is on screen follows the server's answer and is never edited
 * locally.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { KeyRound } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { MfaHelpRequest, MfaHelpStatus } from '@protocol/staff'
import { useAction } from '@/components/actions/useAction'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { platformAdminApi } from '../client'
import type { StaffTabProps } from '../frame/tabs'
import { AdminChoices, type AdminOption } from '../kit/controls'
import { formatAdminDateTime } from '../kit/formats'
import { AdminPageHeader } from '../kit/headers'
import { AdminList } from '../kit/lists'

/**
 * Shared start of the query keys. The page adds the status to it, as in ['platform', 'mfa-help',
 * 'open'], and invalidating this prefix matches every such key, so a request that moves from open
 * to resolved is refreshed in both lists.
 */
const MFA_HELP_KEY = ['platform', 'mfa-help']
const POLL_MS = 30_000
/**
 * Pairs of status and label. The labels are passed through t() at render, since this constant is
 * built once at module load, outside any component.
 */
const STATUSES: readonly AdminOption<MfaHelpStatus>[] = [
  ['open', text('Waiting')],
  ['resolved', text('Cleared')],
  ['dismissed', text('Dismissed')],
]
/**
 * Wording for the confirmation and the button of an ordinary request. {email} is a placeholder
 * that askToHelp fills in through t(); the description and label have none and are handed on to
 * the dialog unchanged.
 */
const CLEARING = {
  label: text('Clear 2FA'),
  title: text('Clear 2FA for {email}?'),
  description: text(
    'Only do this after you have checked it’s really them. Their text and authenticator sign-in codes are removed, and they set up 2FA again on their next sign-in.',
  ),
}
/** For people who have asked by mail. Their codes stay until they enter their recovery code. */
const RECOVERY = {
  label: text('Approve new phone'),
  title: text('Approve a new phone for {email}?'),
  description: text(
    'Only do this after you have checked it’s really them. They can then replace their phone with the recovery code that they hold.',
  ),
}

/**
 * Draws the facts staff need to judge a request. What can be done with it, or when it was settled,
 * is passed in as children, so this part needs no permissions or actions.
 */
function RequestRow({ request, children }: { request: MfaHelpRequest; children: ReactNode }) {
  const t = useTranslation()
  // The badges are independent and several can show at once. An empty methods list only counts as
  // "No 2FA set up" when there is an account; without one, just the missing account is reported.
  // With two phones and isRecovery set, the line reads "Lost phone: first, second · Asked …"; with
  // no phones it starts at "Asked".
  const { email, phones, requestedAt, hasAccount, isClosed, methods, isRecovery, isPhoneUnknown } = request
  return (
    <li className="flex flex-wrap items-center gap-x-6 gap-y-3 p-4">
      <div className="flex min-w-0 flex-1 basis-64 flex-col gap-1">
        <p className="font-semibold wrap-anywhere">{email}</p>
        <p className="text-sm text-muted-foreground">
          {phones.length > 0 && `${isRecovery ? t('Lost phone') : t('Phone')}: ${phones.join(', ')} · `}
          {t('Asked')} {formatAdminDateTime(requestedAt)}
        </p>
        <p className="mt-1 flex flex-wrap gap-1">
          {!hasAccount && <Badge variant="warning">{t('No account with this email')}</Badge>}
          {isClosed && <Badge variant="warning">{t('Paused, disabled or suspended')}</Badge>}
          {hasAccount && methods.length === 0 && <Badge variant="outline">{t('No 2FA set up')}</Badge>}
          {methods.map((method) => (
            <Badge key={method} variant="secondary">
              {method}
            </Badge>
          ))}
          {isPhoneUnknown && <Badge variant="warning">{t('Sign-in codes don’t go to this phone')}</Badge>}
          {isRecovery && <Badge variant="success">{t('Confirmed by email')}</Badge>}
        </p>
      </div>
      {children}
    </li>
  )
}

/**
 * Called once for the page and not per row, so the busy flags it returns apply to the buttons of
 * all rows.
 */
function useDecisions() {
  const t = useTranslation()
  const cache = useQueryClient()
  // Also after a refusal: a colleague may have been quicker.
  const reread = () => cache.invalidateQueries({ queryKey: MFA_HELP_KEY })
  // finally() waits for the promise that reread returns and then passes on the original result.
  // The action therefore stays busy until the visible list has been refetched, and a refusal still
  // reaches useAction, which has the failure text.
  const dismiss = useAction((id: string) => platformAdminApi.dismissMfaHelp(id).finally(reread), {
    failed: t('Couldn’t dismiss the request.'),
  })
  // Shared by clearing and approving: both send the same request with only the id, and just the
  // wording differs. If the call is refused, the list is still reread but the await throws, so the
  // success toast is skipped.
  async function help({ id, isClosed }: MfaHelpRequest, done: string) {
    await platformAdminApi.clearMfaHelp(id).finally(reread)
    // A closed account can't sign in yet even though the request went through, so its message
    // replaces the one passed in as done.
    toast.success(isClosed ? t('Done. They can sign in once their account is open again.') : done)
  }
  // Clearing and approving are separate actions around the same help(), because each needs its own
  // success and failure text.
  const clear = useAction(
    (request: MfaHelpRequest) => help(request, t('2FA cleared. They can sign in and set it up again now.')),
    { failed: t('Couldn’t clear 2FA.') },
  )
  const approve = useAction(
    (request: MfaHelpRequest) =>
      help(request, t('New phone approved. They can now enter it with their recovery code.')),
    { failed: t('Couldn’t approve the new phone.') },
  )
  // Entry point for the second button of a row. It picks the wording by isRecovery, waits for the
  // answer in the dialog, and only then starts the matching action; declining sends nothing.
  async function askToHelp(request: MfaHelpRequest) {
    const { email, isRecovery } = request
    const { title, description, label } = isRecovery ? RECOVERY : CLEARING
    // No action is running while this dialog is open, so isHelping stays false until the staff
    // member has confirmed.
    const isSure = await confirmDialog({
      title: t(title, { email }),
      description,
      confirmLabel: label,
      cancelLabel: text('Cancel'),
      tone: 'warning',
      icon: 'shield',
    })
    if (isSure) await (isRecovery ? approve : clear).run(request)
  }
  // Merges the two helping actions into one flag, so callers needn't know which of them is
  // running.
  return { dismiss, isHelping: clear.isBusy || approve.isBusy, askToHelp }
}

/** The queue of customers who have lost their second factor. */
export default function PlatformMfaHelpRequests({ canWrite }: StaffTabProps) {
  const t = useTranslation()
  // Starts on the waiting requests. Changing it changes the query key below, which loads the other
  // list.
  const [status, setStatus] = useState<MfaHelpStatus>('open')
  // Only the open list is polled, every 30 seconds, as new requests turn up there. For the other
  // statuses the expression yields false, which turns the interval off.
  const query = useQuery({
    queryKey: [...MFA_HELP_KEY, status],
    queryFn: () => platformAdminApi.mfaHelpRequests(status),
    refetchInterval: status === 'open' && POLL_MS,
  })
  const { dismiss, isHelping, askToHelp } = useDecisions()
  // Data is undefined until the first answer arrives, so the list counts as empty then too.
  // AdminList also receives the query itself and so can tell loading and failure from a list that
  // is really empty.
  const requests = query.data?.items ?? []
  const empty = status === 'open' ? t('No one is waiting. 🎉') : t('Nothing here yet.')
  return (
    <>
      <AdminPageHeader
        title={t('2FA help requests')}
        subtitle={
          canWrite
            ? t('Customers who lost their sign-in code. Check who they are first, then clear their 2FA.')
            : t('Your role can only view this.')
        }
      />
      <AdminChoices
        label={t('Filter by status')}
        value={status}
        onChange={setStatus}
        options={STATUSES.map(([id, label]) => [id, t(label)])}
      />
      <AdminList
        query={query}
        isEmpty={requests.length === 0}
        emptyIcon={KeyRound}
        words={{ loading: t('Loading…'), failed: t('Couldn’t load requests.'), retry: t('Try again'), empty }}
      >
        <ul className="divide-y rounded-xl border bg-card">
          {requests.map((request) => (
            <RequestRow key={request.id} request={request}>
              {request.status === 'open' && (
                <div className="flex gap-2">
                  <Button
                    variant="ghost"
                    disabled={!canWrite || dismiss.isBusy || isHelping}
                    onClick={() => void dismiss.run(request.id)}
                  >
                    {t('Dismiss')}
                  </Button>
                  <Button
                    variant="outline"
                    disabled={!canWrite || isHelping || !request.hasAccount}
                    onClick={() => void askToHelp(request)}
                  >
                    <KeyRound aria-hidden />
                    {t(request.isRecovery ? RECOVERY.label : CLEARING.label)}
                  </Button>
                </div>
              )}
              {request.resolvedAt && (
                <p className="text-sm text-muted-foreground">{formatAdminDateTime(request.resolvedAt)}</p>
              )}
            </RequestRow>
          ))}
        </ul>
      </AdminList>
    </>
  )
}
