/*
 * Shows one signing run from loading to the recorded signature. HostSigning holds the state and
 * makes the requests, while the components here read that state and choose what to show by its
 * phase and by whether a copy is loaded. Mounting starts the load, submitting the dialog starts
 * the signing, and unmounting ends the work in progress. The attempt belongs to the caller and
 * outlives the dialog, so a later opening with the same attempt goes on where the last one
 * stopped.
 */
import { CircleCheck } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { ContractDialog } from '../core/dialog/ContractDialog'
import { isSignerRole } from '../core/document/roles'
import { describeContractFailure } from '../core/messages/describeContractFailure'
import { HostSignDocument } from './dialog/HostSignDocument'
import { HostSignInputs } from './dialog/HostSignInputs'
import { OthersEntries } from './dialog/OthersEntries'
import type { HostSignAttempt, HostSignCopy } from './hostSignAttempt'
import { HostSigning } from './HostSigning'
import type { HostCopy } from './loadHostSigning'
import type { HostSignApi } from './signCopies'

/**
 * Looked up by failure code before the general sentence. Footer fills in {names} with the signers
 * of the other copies, and a sentence without that placeholder ignores it.
 */
const GROUP_FAILURES = new Map([
  ['group_partial', text('Some copies are not signed yet. Try again: those that are signed stay signed.')],
  [
    'group_blocked',
    text(
      'Not signed: {names}. These copies have changed or can no longer be signed. Read what is written on them before you try again. The others carry your signature.',
    ),
  ],
])
/**
 * Used while no copy is loaded; once one is, a failure can only come from signing or from loading
 * again, and NOT_CONFIRMED is passed instead.
 */
const NOT_LOADED = text('This contract could not be opened for signing. Try again.')
const NOT_CONFIRMED = text('Your signature is not confirmed yet. Try again: it will never be recorded twice.')

export interface HostSignDialogProps {
  copy: HostSignCopy
  /** The signable copies of one live launch, this one included. */
  group?: readonly HostSignCopy[]
  /**
   * Read once, when the dialog mounts, like the copy, the attempt and the group: HostSigning is
   * built from them a single time, and later values of these props do not reach it.
   */
  adapters: HostSignApi
  /**
   * Counts as true when left out. When false, the submit button is marked as disabled and
   * submitting does nothing.
   */
  canSubmit?: boolean
  /**
   * Carries the plan, the uploads and the commands already built. A fresh one for the same copy
   * would lose them, and a retry could no longer repeat the same command.
   */
  attempt: HostSignAttempt
  onClose: () => void
  /** Every copy is signed. */
  onConfirmed: () => void
}

/**
 * Picks the buttons for the phase. While no copy is loaded there is nothing to submit, so a retry
 * loads again; with a loaded copy the retry is the submit button itself, which goes through the
 * dialog's onSubmit.
 */
function Footer({ signing, canSubmit = true, onClose }: HostSignDialogProps & { signing: HostSigning }) {
  const t = useTranslation()
  const { phase, loaded, others, copyCount, progress } = useLive(signing.state)
  if (phase.at === 'signed')
    return (
      <Button type="button" size="lg" onClick={onClose}>
        {t('Done')}
      </Button>
    )
  // The second argument depends on how far the run came: without a loaded copy the opening failed,
  // with one the signature is unconfirmed.
  const failure =
    phase.at === 'failed' ? describeContractFailure(phase.code, loaded ? NOT_CONFIRMED : NOT_LOADED) : null
  // Once the first copy is signed, a failed run reads the copies that are not done again and puts
  // them into others, so the names then belong to copies still to be signed.
  const names = others
    .flatMap(({ recipients }) => recipients.filter(isSignerRole).map(({ name }) => name))
    .join(', ')
  const isSigning = phase.at === 'signing'
  // The count includes the copy that is open: with three others the button says that all 4 copies
  // are signed.
  const firstLabel = copyCount > 1 ? t('Sign all {count} copies', { count: copyCount }) : t('Sign')
  // A signed first copy is enough for this label, even when the dialog has just been opened again
  // and nothing has failed in it yet.
  const label = failure?.kind === 'unconfirmed' || signing.hasSignedFirst ? t('Try again') : firstLabel
  return (
    <>
      {failure && (
        <Alert className="w-full">{t(GROUP_FAILURES.get(failure.code) ?? failure.sentence, { names })}</Alert>
      )}
      {progress && (
        <output className="mr-auto text-muted-foreground tabular-nums">
          {t('{count} of {total} signed', { count: progress.signed, total: progress.total })}
        </output>
      )}
      <Button type="button" variant="outline" size="lg" disabled={isSigning} onClick={onClose}>
        {failure?.endsFlow || signing.hasSignedFirst ? t('Close') : t('Cancel')}
      </Button>
      {failure && !loaded && !failure.endsFlow && (
        <Button type="button" size="lg" onClick={() => void signing.load()}>
          {t('Try again')}
        </Button>
      )}
      {loaded && (
        <Button
          type="submit"
          size="lg"
          className="min-w-32 max-sm:flex-1"
          aria-disabled={!canSubmit || !signing.canSign}
        >
          {isSigning && <Spinner />}
          {isSigning ? t('Saving signature…') : label}
        </Button>
      )}
    </>
  )
}

/**
 * Stays on screen after a failed signing, because the loaded copy and the form are kept in the
 * state. The inputs are locked as soon as the first copy is signed: from then on the stored plan
 * decides what goes on the other copies, and a changed entry would have no effect on them.
 */
function Review({ signing, loaded }: { signing: HostSigning; loaded: HostCopy }) {
  const t = useTranslation()
  const { form, others, copyCount } = useLive(signing.state)
  const { view } = loaded
  return (
    <div className="grid items-start gap-6 lg:grid-cols-[minmax(0,1fr)_30rem]">
      <div className="h-72 min-w-0 overflow-hidden rounded-xl border lg:sticky lg:top-0 lg:h-[calc(90dvh-13.25rem)]">
        <HostSignDocument loaded={loaded} form={form} />
      </div>
      <div className="grid min-w-0 gap-5">
        {copyCount > 1 && (
          <>
            <Alert severity="info" role="note">
              {t('You sign once, and your signature goes on all {count} copies.', { count: copyCount })}
            </Alert>
            <OthersEntries copies={others} />
          </>
        )}
        {!loaded.owner && (
          <Alert severity="warning">
            {t('Your saved details could not be loaded. Enter them here to sign.')}
          </Alert>
        )}
        {view.amendments && (
          <section className="grid gap-1 rounded-xl border p-4">
            <h3 className="text-base font-semibold">{t('Amendments')}</h3>
            <p className="wrap-anywhere whitespace-pre-wrap">{view.amendments}</p>
          </section>
        )}
        <HostSignInputs signing={signing} view={view} disabled={!signing.canSign || signing.hasSignedFirst} />
      </div>
    </div>
  )
}

/**
 * Saving the defaults comes after signing, and its failure does not undo the signature. Hence the
 * heading stays the same and only the second sentence changes.
 */
function Signed({ lostDefaults }: { lostDefaults: boolean }) {
  const t = useTranslation()
  return (
    <output className="grid justify-items-center gap-2 py-6 text-center">
      <CircleCheck aria-hidden className="size-12 stroke-[1.5] text-success" />
      <strong className="text-lg font-semibold">{t('Your signature is recorded')}</strong>
      <span className="text-muted-foreground">
        {lostDefaults
          ? t('It could not be saved as your default.')
          : t('Everyone gets the signed PDF once all have signed.')}
      </span>
    </output>
  )
}

/** Where a host or a team member signs a copy, or all copies of a live launch at once. It is open while it is mounted. */
export function HostSignDialog(props: HostSignDialogProps) {
  const { copy, canSubmit = true } = props
  const t = useTranslation()
  // With the group as it was when the dialog opened: the caller's list shrinks while its copies are signed.
  const [signing] = useState(() => new HostSigning(props.adapters, copy, props.attempt, props.group))
  const { phase, loaded } = useLive(signing.state)
  // The cleanup ends the work in progress, and load() drops a result whose signal was aborted.
  // Each run of the effect starts a new load, so mounting twice, as in React's strict mode, still
  // ends with a loaded copy.
  useEffect(() => {
    void signing.load()
    return signing.close
  }, [signing])
  // Gives the effect below the newest callback without making it a dependency. Otherwise a parent
  // that passes a new function on each render would be told of the same signature again.
  const confirm = useEffectEvent(props.onConfirmed)
  useEffect(() => {
    if (phase.at === 'signed') confirm()
  }, [phase.at])

  // The submit handler checks canSubmit itself, since aria-disabled only announces the button as
  // disabled and does not stop a click; sign() checks canSign in the same way. The dialog is
  // locked during signing and is wide only while the review is shown.
  return (
    <ContractDialog
      title={t('Sign as host')}
      description={copy.title}
      className={loaded && phase.at !== 'signed' ? 'max-w-6xl' : undefined}
      isLocked={phase.at === 'signing'}
      onDismiss={props.onClose}
      onSubmit={() => canSubmit && void signing.sign()}
      footer={<Footer {...props} signing={signing} />}
    >
      {phase.at === 'loading' && (
        <output className="flex items-center justify-center gap-2 py-12 text-muted-foreground">
          <Spinner /> {t('Loading your document.')}
        </output>
      )}
      {phase.at === 'failed' && !loaded && (
        <p className="text-muted-foreground">
          {t('The document is not shown, and nothing was signed just now.')}
        </p>
      )}
      {phase.at === 'signed' ? (
        <Signed lostDefaults={phase.lostDefaults} />
      ) : (
        loaded && <Review signing={signing} loaded={loaded} />
      )}
    </ContractDialog>
  )
}
