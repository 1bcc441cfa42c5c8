/*
 * Lists the participants who may become host, lets the user choose one and hands that person to
 * confirmHostTransfer when the form is submitted. The list is derived on each render from the
 * room's live snapshot, so it follows people who come and go while the dialog is open. HostChoice
 * keeps only the chosen id as state and looks the person up again in the current list, and
 * Candidate just draws one entry and reports a choice back to it.
 */
import { Presentation, ShieldCheck, User, type LucideIcon } from 'lucide-react'
import { useState, type FormEvent } from 'react'
import { Button } from '@/components/ui/Button'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/components/ui/Dialog'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { describeRoomRole } from '@/lib/studio/roles'
import type { DialogProps } from '../places/Place'
import { confirmHostTransfer, listHostCandidates, type HostCandidate } from '../session/ending/transferHost'
import { useStudio } from '../state/useStudio'

/**
 * Holds only the roles with an icon of their own; Candidate draws any other role with User.
 */
const ROLE_ICONS: Readonly<Record<string, LucideIcon>> = { admin: ShieldCheck, presenter: Presentation }

/**
 * The radio input lies invisibly over the whole card, so a click anywhere on it reaches a real
 * form control that also works with the keyboard. The round dot at the end is only drawn from
 * isChosen. All cards share the input name "host", which makes them one group to the browser.
 */
function Candidate({
  person,
  isChosen,
  onChoose,
}: {
  person: HostCandidate
  isChosen: boolean
  onChoose: () => void
}) {
  const t = useTranslation()
  // The lookup yields undefined for a role without an entry, although its type promises an icon,
  // so the fallback is needed.
  const Icon = ROLE_ICONS[person.role] ?? User
  return (
    <label className="relative flex cursor-pointer items-center gap-3 rounded-xl border p-3 transition-colors hover:bg-accent/50 has-checked:border-primary has-checked:bg-primary/10">
      <input
        type="radio"
        name="host"
        checked={isChosen}
        onChange={onChoose}
        className="focus-ring absolute inset-0 cursor-pointer appearance-none rounded-xl"
      />
      <span className="grid size-9 shrink-0 place-items-center rounded-full bg-secondary">
        <Icon aria-hidden className="size-4" />
      </span>
      <span className="min-w-0 flex-1">
        <span className="block truncate font-medium">{person.name || t('Participant')}</span>
        <span className="text-xs text-muted-foreground">{describeRoomRole(t, person.role)}</span>
      </span>
      {isChosen && <span className="text-xs font-medium text-primary">{t('Selected')}</span>}
      <span
        aria-hidden
        className={cn(
          'pointer-events-none size-4.5 shrink-0 rounded-full',
          isChosen ? 'border-5 border-primary' : 'border border-muted-foreground',
        )}
      />
    </label>
  )
}

function HostChoice() {
  const t = useTranslation()
  const studio = useStudio()
  // There may be no snapshot yet; the list is then empty and the notice about missing candidates
  // shows.
  const people = useLive(studio.room, ({ snapshot }) => snapshot?.participants)
  const candidates = listHostCandidates(Object.values(people ?? {}), studio.entry.get().participantId)
  // Holds the id and not the person, because a new snapshot can bring new objects for the same
  // people.
  const [chosenId, setChosenId] = useState('')
  // Becomes undefined when the chosen person is no longer a candidate, which disables the submit
  // button until somebody is chosen again.
  const chosen = candidates.find(({ participantId }) => participantId === chosenId)
  const transfer = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    if (chosen) void confirmHostTransfer(studio, chosen)
  }
  return (
    <form onSubmit={transfer} className="flex flex-col gap-5">
      <div
        role="radiogroup"
        aria-label={t('Assign a new host before you leave')}
        className="-m-1 flex max-h-80 flex-col gap-2 overflow-y-auto p-1"
      >
        {candidates.map((person) => (
          <Candidate
            key={person.participantId}
            person={person}
            isChosen={person === chosen}
            onChoose={() => setChosenId(person.participantId)}
          />
        ))}
        {candidates.length === 0 && (
          <p className="text-muted-foreground">
            {t('No other participants are eligible to receive host. End the meeting for all instead.')}
          </p>
        )}
      </div>
      <DialogFooter>
        <DialogClose asChild>
          <Button type="button" variant="outline">
            {t('Cancel')}
          </Button>
        </DialogClose>
        <Button type="submit" disabled={!chosen}>
          {t('Transfer host & leave')}
        </Button>
      </DialogFooter>
    </form>
  )
}

/** Lets a host who wants to go pick who runs the meeting from then on. */
export default function HostTransferDialog({ isOpen, onClose }: DialogProps) {
  // The dialog never closes itself: a change to closed calls onClose, and the parent then has to
  // take isOpen back.
  const t = useTranslation()
  return (
    <Dialog open={isOpen} onOpenChange={(isStillOpen) => isStillOpen || onClose()}>
      <DialogContent aria-describedby={undefined} className="max-w-md">
        <DialogHeader>
          <DialogTitle>{t('Assign a new host before you leave')}</DialogTitle>
        </DialogHeader>
        <HostChoice />
      </DialogContent>
    </Dialog>
  )
}
