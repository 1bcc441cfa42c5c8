/*
 * Turns the id in a claim link into a spinner, a name form, a redirect into the room or a closing
 * message. openClaim works out the state when the page opens, and the query cache holds it. The
 * form writes its own outcome into the same cache entry, so one switch draws whatever either of
 * them found. A fresh claim is stored before the page moves on, because the room's request headers
 * are built from it.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Stethoscope, TriangleAlert } from 'lucide-react'
import { Navigate, useParams } from 'react-router'
import { Form } from '@/components/forms/Form'
import { useForm } from '@/components/forms/useForm'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { TextField } from '@/components/ui/TextField'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { storeWarmHandoffClaim } from '@/realtime/room/credentials/clinic/warmHandoffClaim'
import { claimWarmHandoff, type ClaimView, failureOf, SOMETHING_WENT_WRONG } from '../handoffApi'
import { type ClaimState, entering, openClaim } from './openClaim'
import { SpecialistCard, SpecialistReleasedScreen } from './SpecialistScreens'

/**
 * Three waits allow four attempts in all, spread over 0.5 + 1.5 + 3 = 5 seconds, before the error
 * card shows.
 */
const RETRY_WAITS_MS = [500, 1_500, 3_000]

const NAME_REQUIRED = text('Enter your name so the doctor knows who is joining.')

/**
 * Whole sentences for each case, not pieces joined together, so that every language can keep its
 * own word order.
 */
const REQUESTS = {
  named: text(
    '{doctorName} is asking for a specialist in their Clinic Room. You will wait in the waiting room until the doctor lets you in.',
  ),
  namedInRoom: text(
    '{doctorName} is asking for a specialist in their Clinic Room ({roomName}). You will wait in the waiting room until the doctor lets you in.',
  ),
  unnamed: text(
    'A doctor is asking for a specialist in their Clinic Room. You will wait in the waiting room until the doctor lets you in.',
  ),
  unnamedInRoom: text(
    'A doctor is asking for a specialist in their Clinic Room ({roomName}). You will wait in the waiting room until the doctor lets you in.',
  ),
}

function describeRequest(t: Translate, { doctorName, roomName }: ClaimView): string {
  // An empty name counts as missing. A doctor and a room give the key "namedInRoom"; a room alone
  // gives "unnamedInRoom".
  const who = doctorName ? 'named' : 'unnamed'
  return t(REQUESTS[roomName ? (`${who}InRoom` as const) : who], { doctorName, roomName })
}

function ClaimForm({ handoffId, onSettled }: { handoffId: string; onSettled: (state: ClaimState) => void }) {
  const t = useTranslation()
  const form = useForm({ firstFocus: 'name' })

  async function claim() {
    const name = form.read('name').trim()
    // A name made of spaces is trimmed to nothing and stops here, before any request goes out.
    if (!name) return form.report({ field: 'name', message: NAME_REQUIRED })
    try {
      const answer = await claimWarmHandoff(handoffId, { name })
      // Has to come before onSettled, which swaps this form for the redirect: the room needs the
      // claim's secret on arrival.
      storeWarmHandoffClaim(handoffId, answer)
      onSettled(entering(answer.roomId, answer.claimantName))
    } catch (error) {
      const { code } = failureOf(error)
      // These two codes settle the link for good, so the page changes its state and the form
      // disappears. Other failures stay at the name field, where the specialist can submit again.
      if (code === 'already_claimed') onSettled({ at: 'claimed' })
      else if (code === 'session_ended') onSettled({ at: 'ended' })
      else
        form.report({
          field: 'name',
          message: code === 'name_required' ? NAME_REQUIRED : SOMETHING_WENT_WRONG,
        })
    }
  }

  return (
    <Form form={form} onSubmit={() => void form.run(claim)}>
      <TextField
        label={t('Your name')}
        error={form.errorOf('name')}
        name="name"
        maxLength={60}
        autoComplete="name"
        placeholder={t('Name shown in the call')}
      />
      <Button type="submit" size="lg" disabled={form.isBusy}>
        {form.isBusy && <Spinner />}
        {t('Join the call')}
      </Button>
    </Form>
  )
}

/** Behind the link of the hand-off mail: the first specialist who gives a name goes to the visit's waiting room. */
export default function WarmHandoffClaimPage() {
  const t = useTranslation()
  const { token: handoffId = '' } = useParams()
  const cache = useQueryClient()
  // The id is part of the key, so one link never shows the state of another. The form's result is
  // written under this same key.
  const queryKey = ['handoff-claim', handoffId]
  const claim = useQuery({
    ...ASKED_ONCE,
    queryKey,
    // A request that is gone or already claimed comes back as data and is not retried. What
    // openClaim throws goes through the waits.
    queryFn: ({ signal }) => openClaim(handoffId, signal),
    retry: RETRY_WAITS_MS.length,
    // The count starts at 0 for the first retry, so the waits are taken in order: 500 ms first,
    // 3000 ms last.
    retryDelay: (failures) => RETRY_WAITS_MS[failures] ?? 0,
  })
  const state = claim.data

  if (claim.isError)
    return (
      <SpecialistCard icon={TriangleAlert} title={t('Claim this call')} line={t(SOMETHING_WENT_WRONG)}>
        <Button size="lg" onClick={() => void claim.refetch()}>
          {t('Try again')}
        </Button>
      </SpecialistCard>
    )
  switch (state?.at) {
    // Within the page: a browser that refuses its storage would lose the claim with a full load.
    case 'entering':
      // Replacing the entry takes the claim link out of the history. With a pushed entry, Back
      // from the room would open this page again, which would send the specialist forward once
      // more.
      return <Navigate replace to={state.address} />
    case 'ended':
      return <SpecialistReleasedScreen />
    case 'claimed':
      return (
        <SpecialistCard
          icon={TriangleAlert}
          title={t('This handoff has already been claimed.')}
          line={t('You can close this page.')}
        />
      )
    case 'open':
      // What the form settles on replaces the cached state, so the page draws the next screen
      // without a second look-up.
      return (
        <SpecialistCard icon={Stethoscope} title={t('Claim this call')} line={describeRequest(t, state)}>
          <ClaimForm handoffId={handoffId} onSettled={(settled) => cache.setQueryData(queryKey, settled)} />
        </SpecialistCard>
      )
    // There is no data yet: the first attempt or one of its retries is still under way.
    default:
      return (
        <main className="grid min-h-dvh place-items-center">
          <p role="status" className="flex items-center gap-3 text-muted-foreground">
            <Spinner />
            {t('Checking this handoff...')}
          </p>
        </main>
      )
  }
}
