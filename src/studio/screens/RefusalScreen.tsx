import { CalendarClock, Lock, ShieldAlert, Stethoscope, WifiOff } from 'lucide-react'
import { useEffect, useState, type ReactNode } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Field } from '@/components/ui/Field'
import { StudioStatusScreen, type StudioStatusScreenProps } from '@/entry/status-screens/StudioStatusScreen'
import { askAgain } from '@/lib/async/askAgain'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { forgetPrejoin } from '../gate/prejoinMemory'
import { retryMediaAccess } from '../media/access/followMediaAccess'
import { studioExitUrl } from '../session/routing/exitAddresses'
import type { VisitRecovery } from '../state/MediaAccess'
import type { Studio } from '../state/Studio'
import { useStudio } from '../state/useStudio'
import { describeRefusal } from './describeRefusal'
import { probeReadiness } from './probeReadiness'
import { UnsentChatWords } from './UnsentChatWords'
import { startNewVisit } from './visitRequests'

const PROBE_EVERY_MS = 5_000

function turnAway(studio: Studio, address: string): void {
  forgetPrejoin()
  void studio.gate.navigate(address)
}

const ACTIONS = {
  dashboard: {
    icon: ShieldAlert,
    label: text('Back to dashboard'),
    run: (studio: Studio) => turnAway(studio, '/Dashboard'),
  },
  reload: { icon: CalendarClock, label: text('Rejoin session'), run: () => window.location.reload() },
  leave: {
    icon: Lock,
    label: text('Leave'),
    run: (studio: Studio) =>
      turnAway(studio, studio.role.get().isGuest ? studioExitUrl(studio, 'left') : '/Dashboard'),
  },
  retry: { icon: WifiOff, label: text('Retry connection'), run: retryMediaAccess },
}

/** Tries again by itself when an API that could not be reached is back. */
function RetryWhenBack() {
  const studio = useStudio()
  useEffect(() => {
    const shown = new AbortController()
    let wasAway = false
    const onAnswer = (isReady: boolean) => {
      if (isReady && wasAway) retryMediaAccess(studio)
      wasAway = !isReady
      return PROBE_EVERY_MS
    }
    askAgain({ signal: shown.signal, ask: probeReadiness, onAnswer, onFailure: () => null })
    return () => shown.abort()
  }, [studio])
  return null
}

function Rechecking({ children }: { children: ReactNode }) {
  return (
    <p role="status" className="max-w-sm text-sm text-balance text-muted-foreground">
      <span
        aria-hidden
        className="mr-2 inline-block size-2 rounded-full bg-success motion-safe:animate-breathe"
      />
      {children}
    </p>
  )
}

function NewVisitScreen({ visit, ...screen }: StudioStatusScreenProps & { visit: VisitRecovery }) {
  const t = useTranslation()
  const { entry } = useStudio()
  const { clinics, clinicSelectionRequired, sessionId } = visit
  const [clinicId, setClinicId] = useState('')
  const lacksClinic = clinics.length > 1 ? clinicId === '' : clinicSelectionRequired && clinics.length === 0
  const start = useAction(
    async () => {
      const refusal = await startNewVisit(entry.get().room.key, sessionId, clinicId)
      if (refusal !== null) throw new Error(refusal)
      window.location.reload()
      // The button stays off until the page has gone.
      await new Promise(() => {})
    },
    { showsErrorInPlace: true },
  )
  const choice = (
    <Field label={t('Choose the clinic for this visit')} className="w-full max-w-xs text-left">
      {(field) => (
        <select
          {...field}
          value={clinicId}
          onChange={(event) => setClinicId(event.target.value)}
          className="focus-ring h-11 rounded-lg border border-input bg-card px-3"
        >
          <option value="">{t('Choose a clinic')}</option>
          {clinics.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </select>
      )}
    </Field>
  )
  return (
    <StudioStatusScreen
      {...screen}
      icon={Stethoscope}
      description={start.error || screen.description}
      actionLabel={text('Start a new visit')}
      onAction={start.isBusy || lacksClinic ? undefined : () => void start.run()}
      footer={
        <>
          {start.isBusy && <Rechecking>{t('Starting...')}</Rechecking>}
          {clinics.length > 1 && choice}
          {screen.footer}
        </>
      }
    />
  )
}

/** Says why the room's door stays shut, and offers the one action that helps. */
export function RefusalScreen() {
  const t = useTranslation()
  const studio = useStudio()
  const access = useLive(studio.mediaAccess)
  const unsent = useLive(studio.room, ({ chatHistory }) =>
    chatHistory.filter((line) => line._pending || line._delivery === 'failed'),
  )
  if (access.at !== 'refused') return null
  const { message, visit } = access.refusal
  const { title, action, recheck } = describeRefusal(access.refusal)
  const isRetrying = access.isRetrying === true && action === 'retry'
  const { ownerBrand, loaderBrand } = studio.entry.get()
  const footer = (
    <>
      {recheck && <Rechecking>{t(recheck)}</Rechecking>}
      {isRetrying && <Rechecking>{t('Retrying...')}</Rechecking>}
      {action === 'retry' && <RetryWhenBack />}
      <UnsentChatWords lines={unsent} />
    </>
  )
  const screen = { title, description: message, brandName: ownerBrand.name, loaderBrand, footer }
  if (action === 'start-visit') return visit && <NewVisitScreen {...screen} visit={visit} />
  const { icon, label, run } = ACTIONS[action]
  // Patients have no dashboard: it would ask them to sign in.
  const isOffered = !isRetrying && !(action === 'dashboard' && studio.role.get().isGuest)
  const onAction = isOffered ? () => run(studio) : undefined
  return <StudioStatusScreen {...screen} icon={icon} actionLabel={label} onAction={onAction} />
}
