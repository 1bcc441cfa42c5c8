/*
 * Shows a team invite from its link: heading, badge and card all follow the status of one lookup,
 * which is null while it loads. `InvitePage` gets that lookup and the actions from
 * `useInviteAcceptance` and hands them down. A ready invite leads to its details and the accept
 * form, an accepted one to the sign-in, an unreachable one to another try, and any other to a
 * request for a new invite. If accepting calls for a second factor, that step appears and the card
 * is hidden until the challenge is gone.
 */
import { Quote, TriangleAlert, UserPlus } from 'lucide-react'
import { Link, useParams } from 'react-router'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Skeleton } from '@/components/ui/Skeleton'
import { translateErrorMessage } from '@/lib/language/errorText'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { appParams } from '@/lib/settings/appParams'
import { SubmitButton } from '../form/SubmitButton'
import { DoorCard } from '../frame/DoorCard'
import { DoorPage } from '../frame/DoorPage'
import { HumanVerificationWidget } from '../human-verification/HumanVerificationWidget'
import { SecondFactorStep } from '../second-factor/challenge/SecondFactorStep'
import { AUTH_SESSION_OPTIONS } from '../session/authSessionOptions'
import { AcceptInviteForm } from './AcceptInviteForm'
import { describeInvite } from './describeInvite'
import type { InviteLookup, TeamInviteDetails } from './fetchInvite'
import { useInviteAcceptance, type InviteAcceptance } from './useInviteAcceptance'

/**
 * Null is handled first, because the rest reads the lookup. The last return takes 'expired' and
 * each status not named before it, and words the latter as a link that wasn't found.
 */
function headingOf(lookup: InviteLookup | null, t: Translate): { title: string; line: string } {
  if (!lookup) {
    return { title: t('Loading invite...'), line: t('Checking that this team invite is still valid.') }
  }
  const { status, invite } = lookup
  const message = translateErrorMessage(t, lookup.message)
  if (status === 'accepted') return { title: t('This invite has already been accepted'), line: message }
  if (status === 'ready') {
    // Details may be missing even when the invite is ready: without an organization the title
    // names the Studio, and without an inviter the line says 'Account owner'.
    const org = invite?.orgName
    const title = org
      ? t("You've been invited to join {org}", { org })
      : t("You've been invited to join Halvo Studio")
    return { title, line: t('Invited by {name}', { name: invite?.inviterName || t('Account owner') }) }
  }
  if (status === 'unreachable') return { title: t('We couldn’t open this invite'), line: message }
  // The lookup's message goes first; the general sentence fills in when it is empty.
  return {
    title: status === 'expired' ? t('This invite has expired') : t('Invite link not found'),
    line:
      message || t('This link is no longer valid. You can request a fresh invite from the original sender.'),
  }
}

function InviteFacts({ invite }: { invite: TeamInviteDetails }) {
  const t = useTranslation()
  return (
    <div className="flex flex-col gap-3 rounded-xl border bg-muted/60 p-4 text-sm">
      <p className="font-medium text-pretty wrap-anywhere">{describeInvite(invite, t)}</p>
      {invite.email && <p className="text-muted-foreground wrap-anywhere">{invite.email}</p>}
      {invite.customMessage && (
        <blockquote className="flex gap-2.5 border-t pt-3 text-pretty text-foreground/85">
          <Quote aria-hidden className="mt-0.5 size-3.5 shrink-0 text-muted-foreground" />
          <span className="min-w-0 whitespace-pre-line wrap-anywhere">{invite.customMessage}</span>
        </blockquote>
      )}
    </div>
  )
}

/**
 * The main look is for the card where this link is the one action; elsewhere it stays in the
 * background.
 */
const SignInLink = ({ children, isMain }: { children: string; isMain?: boolean }) => (
  <Button asChild size="lg" variant={isMain ? 'default' : 'ghost'} className="w-full">
    <Link to={createPageUrl('Login')}>{children}</Link>
  </Button>
)

/** An invite that leads nowhere any more, and how to get another. */
function DeadInvite({ acceptance }: { acceptance: InviteAcceptance }) {
  const t = useTranslation()
  // `error` and `notice` are separate, so both can show at once: the error as an alert, the notice
  // as a quiet status.
  const { form, notice, verification, requestNew } = acceptance
  // There is no form element here to submit, so the button has the type 'button' and calls
  // `requestNew` itself. With `studioTesters` on, a sentence that points to the sender takes its
  // place.
  return (
    <div className="flex flex-col gap-4">
      {form.error && <Alert>{form.error}</Alert>}
      {notice && (
        <Alert severity="info" role="status">
          {translateErrorMessage(t, notice)}
        </Alert>
      )}
      <div>
        <HumanVerificationWidget turnstile={verification} className="mb-4" />
        {appParams.studioTesters ? (
          <p className="text-center text-muted-foreground">
            {t('You can request a fresh invite from the original sender.')}
          </p>
        ) : (
          <SubmitButton type="button" isBusy={form.isBusy} onClick={requestNew}>
            {form.isBusy ? t('Requesting...') : t('Request a new invite')}
          </SubmitButton>
        )}
      </div>
      <SignInLink>{t('Back to Sign In')}</SignInLink>
    </div>
  )
}

/**
 * Kept apart from a dead invite: the lookup got no answer, so asking again may still open the same
 * link.
 */
function UnansweredInvite({ onRetry }: { onRetry: () => void }) {
  const t = useTranslation()
  return (
    <div className="flex flex-col gap-4">
      <Button size="lg" onClick={onRetry}>
        {t('Try Again')}
      </Button>
      <SignInLink>{t('Back to Sign In')}</SignInLink>
    </div>
  )
}

function InviteCard({ acceptance, token }: { acceptance: InviteAcceptance; token: string }) {
  const t = useTranslation()
  const { lookup, lookUpAgain } = acceptance
  // Placeholders stand in until the lookup answers, so the checks below can rely on a status.
  if (!lookup) {
    return (
      <div className="flex flex-col gap-4">
        <Skeleton className="h-24 rounded-xl" />
        <Skeleton className="h-11 rounded-lg" />
        <Skeleton className="h-11 rounded-lg" />
      </div>
    )
  }
  if (lookup.status === 'accepted') return <SignInLink isMain>{t('Sign In')}</SignInLink>
  if (lookup.status === 'unreachable') return <UnansweredInvite onRetry={lookUpAgain} />
  // 'accepted' and 'unreachable' have returned by now, so what isn't 'ready' here counts as dead,
  // including a status that this code doesn't name.
  if (lookup.status !== 'ready') return <DeadInvite acceptance={acceptance} />
  // An empty object keeps the card working without details: it then reads as a co-host with
  // selected rooms and leads to the password form, with no consent asked.
  const invite = lookup.invite ?? {}
  return (
    <div className="flex flex-col gap-5">
      <InviteFacts invite={invite} />
      <AcceptInviteForm acceptance={acceptance} invite={invite} token={token} />
    </div>
  )
}

function InviteBadge({ lookup }: { lookup: InviteLookup | null }) {
  const t = useTranslation()
  if (!lookup) return null
  // The warning sign covers 'unreachable' as well as dead invites. In both looks `order-first`
  // puts the badge ahead of its siblings, wherever it stands in the markup.
  if (lookup.status !== 'ready' && lookup.status !== 'accepted') {
    return (
      <span className="order-first mb-1 grid size-10 place-items-center rounded-xl border border-warning/35 bg-warning/10 text-warning">
        <TriangleAlert aria-hidden className="size-5" />
      </span>
    )
  }
  return (
    <Badge variant="success" className="order-first mb-1">
      <UserPlus aria-hidden />
      {lookup.status === 'accepted' ? t('Already accepted') : t('Invite ready')}
    </Badge>
  )
}

function InvitePage({ token }: { token: string }) {
  const t = useTranslation()
  const acceptance = useInviteAcceptance(token)
  const { lookup, challenge, card, step } = acceptance
  // The card is hidden and not unmounted during a challenge, so what was typed or ticked is still
  // there if the challenge goes away. Its `tabIndex` of -1 lets code focus it through `card`
  // without adding a tab stop. The two keys start things afresh: a new challenge id gives a new
  // second-factor step, and a change of lookup status gives a new card with no leftover consent.
  return (
    <DoorPage {...headingOf(lookup, t)} status={<InviteBadge lookup={lookup} />} isLogoOptional={!!challenge}>
      {challenge && (
        <SecondFactorStep
          key={challenge.id}
          challenge={challenge}
          authSessionOptions={AUTH_SESSION_OPTIONS}
          {...step}
        />
      )}
      <DoorCard ref={card} tabIndex={-1} hidden={!!challenge} className="outline-none">
        <InviteCard key={lookup?.status} acceptance={acceptance} token={token} />
      </DoorCard>
    </DoorPage>
  )
}

/** Where the email leads that invites somebody into a host's team. */
export default function AcceptInvitePage() {
  const { token = '' } = useParams()
  // The key remounts the page when the token changes, so the lookup, form and challenge of one
  // invite don't carry over to the next. A route without a token passes an empty string.
  return <InvitePage key={token} token={token} />
}
