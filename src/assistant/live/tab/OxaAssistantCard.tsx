/*
 * Shows what the assistant is doing and gives managers the buttons to pause, resume and remove
 * her. `Presence` draws the orb, the status word and one line of caption from the live state,
 * while the card adds the controls and the strips below them. Pause, resume and dismiss share one
 * `useAction`, so a running operation disables the others. The paused look comes from `oxa.state`
 * and not from the press itself, so the button changes once the state does.
 */
import { LogOut, Pause, Play } from 'lucide-react'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useReadPress } from '@/lib/time/useReadPress'
import { toast } from '@/lib/toasts/toast'
import { translateOxaCaption } from '../../face/oxaLines'
import { oxaMood, oxaStatusWord } from '../../face/oxaMoods'
import { OxaOrb } from '../../face/OxaOrb'
import type { OxaLive } from '../useOxaLive'

const TOAST_MS = 3_500
/**
 * The look shared by the question about removal and the notices below it. Each of them adds its
 * own colours.
 */
const STRIP = 'mt-3 rounded-lg px-3 py-2 text-xs motion-safe:animate-fade-in'

type Oxa = Pick<OxaLive, 'state' | 'isManager' | 'pause' | 'resume' | 'dismiss'>

/**
 * 'auto' stands in the place of a name when nobody invited her by hand, so it must not be shown as
 * a person. Without a name the line stays empty.
 */
function describeInvitation(name: string | undefined, t: Translate): string {
  if (!name) return ''
  return name === 'auto' ? t('Joins this room automatically') : t('Invited by {name}', { name })
}

function Presence({ state }: Pick<Oxa, 'state'>) {
  const t = useTranslation()
  const mood = oxaMood(state)
  // `||` and not `??`, so that an empty caption also gives way to the line about who invited her.
  // The line is the paragraph's key as well, which makes a new text fade in as a new element.
  const line = translateOxaCaption(state, t) || describeInvitation(state?.invitedByName, t)
  return (
    <>
      <OxaOrb size={40} mood={mood} deaf={state?.deaf} label="Oxa" />
      <div className="ml-2 min-w-0 grow">
        <p className="flex items-baseline gap-2">
          <span translate="no" className="text-sm font-semibold">
            Oxa
          </span>
          <span className={cn('truncate text-xs', mood === 'error' ? 'text-destructive' : 'text-primary')}>
            {t(oxaStatusWord(state))}
          </span>
        </p>
        <p key={line} title={line} className="animate-fade-in truncate text-xs text-muted-foreground">
          {line}
        </p>
      </div>
    </>
  )
}

/** The head of her tab while she is in the room: what she is doing, and a host's pause and remove. */
export function OxaAssistantCard({ oxa }: { oxa: Oxa }) {
  const t = useTranslation()
  const [isAsking, setIsAsking] = useState(false)
  // With no state yet, or with a field left out, each flag counts as false, so no strip appears
  // and the first button offers to pause.
  const { paused = false, deaf = false, guestsApart = false } = oxa.state ?? {}
  // Takes the operation as an argument, so that all three share the busy flag. An answer that is
  // not ok becomes a toast, and the question about removal stays open for another try.
  const { run, isBusy } = useAction(async (operation: Oxa['pause']) => {
    const { ok } = await operation()
    if (!ok) toast.error(t("That didn't go through. Try again."), { duration: TOAST_MS })
  })
  // The first argument changes from "false" to "true" when she is paused, which is exactly when
  // the button's meaning turns from pause to resume.
  const press = useReadPress(String(paused), isBusy)
  // The buttons hold only an icon, so the label serves both as tooltip and as accessible name. `as
  // const` keeps 'ghost' and 'icon' as literal types, which the button's props need after the
  // spread.
  const iconButton = (label: string) =>
    ({ variant: 'ghost', size: 'icon', disabled: isBusy, title: label, 'aria-label': label }) as const
  // At most one of the three notices shows: paused goes before deaf, and deaf before guests being
  // apart. When she is both paused and deaf, only the paused strip is there. The question about
  // removal is independent of them, and it also checks `isManager`, so it disappears when the
  // person loses that role while it is open.
  return (
    <header className="shrink-0 border-b p-3">
      <div className="flex items-center gap-1">
        <Presence state={oxa.state} />
        {oxa.isManager && (
          <>
            <Button
              {...iconButton(paused ? t('Resume Oxa') : t('Pause Oxa'))}
              onClick={() => press(() => run(paused ? oxa.resume : oxa.pause))}
            >
              {paused ? <Play aria-hidden /> : <Pause aria-hidden />}
            </Button>
            <Button
              {...iconButton(t('Remove Oxa'))}
              aria-expanded={isAsking}
              onClick={() => setIsAsking(!isAsking)}
            >
              <LogOut aria-hidden />
            </Button>
          </>
        )}
      </div>
      {isAsking && oxa.isManager && (
        <div className={cn(STRIP, 'flex items-center gap-1.5 bg-destructive/10')}>
          <p className="grow">{t('Remove Oxa from the room? Her notes stay saved.')}</p>
          <Button size="sm" variant="ghost" onClick={() => setIsAsking(false)}>
            {t('Cancel')}
          </Button>
          <Button size="sm" variant="destructive" disabled={isBusy} onClick={() => void run(oxa.dismiss)}>
            {t('Remove')}
          </Button>
        </div>
      )}
      {paused && (
        <p className={cn(STRIP, 'bg-foreground/6 text-muted-foreground')}>
          {t('Paused. She isn’t listening or taking notes, but you can still type to her.')}
        </p>
      )}
      {deaf && !paused && (
        <p className={cn(STRIP, 'bg-warning/10 text-warning')}>
          {t('Transcription is off, so she can’t hear the room. Type @Oxa in chat or ask her below.')}
        </p>
      )}
      {guestsApart && !paused && !deaf && (
        <p className={cn(STRIP, 'bg-foreground/6 text-muted-foreground')}>
          {t('She takes no notes while guests are in breakout rooms.')}
        </p>
      )}
    </header>
  )
}
