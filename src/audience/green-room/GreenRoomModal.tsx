/*
 * Shows a dialog in which a host picks a presenter, checks their camera and microphone, and moves
 * them on or off the stage. The list filters the live rows of People and holds the selected id;
 * the cards and the details pane both work from those rows. Moves go through people.run and
 * removal through people.choose, and no result is written back here, so the display changes when
 * People publishes new rows.
 */
import { Mic, MicOff, Video, VideoOff } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { useHasJustMoved } from '@/lib/time/useHasJustMoved'
import { useReadPress } from '@/lib/time/useReadPress'
import { REMOVE } from '../people/actions/offeredActions'
import { greenRoomAction } from '../people/actions/participantActions'
import { STAGE_ROLE_WORDS } from '../people/panel/ParticipantRow'
import type { People } from '../people/People'
import type { PeopleListRow } from '../people/roster/PeopleListRow'

interface PresenterProps {
  row: PeopleListRow
  people: People
}

/**
 * Shared by the empty list and the empty details pane, so both placeholders look alike.
 */
const EMPTY =
  'grid min-h-32 place-items-center rounded-xl border border-dashed p-6 text-center text-sm text-muted-foreground'

/**
 * Asks for the opposite of the row's present state: a backstage row passes false, a live one true.
 * Card and details both use it, so their buttons cannot differ in what they request. The outcome
 * is not awaited.
 */
const move = ({ row, people }: PresenterProps) => void people.run(row, greenRoomAction(row, !row.isBackstage))

/**
 * Selecting and moving are two sibling buttons, because HTML does not allow a button inside a
 * button. Pressing the move button therefore leaves the selection as it is.
 */
function PresenterCard({
  index,
  isSelected,
  onSelect,
  ...props
}: PresenterProps & { index: number; isSelected: boolean; onSelect: () => void }) {
  const t = useTranslation()
  const { name, role, isBackstage, isCameraOn, isMuted, canBeStaged } = props.row
  // The key follows the same field that sets the button's label and the direction of the move.
  // Keep the three together, or a press could be judged by a state other than the one on show.
  const press = useReadPress(String(isBackstage))
  // Receives the card's place in the filtered list, which shifts when somebody above joins or
  // leaves; while it reports a move, the stage button is disabled.
  const hasJustMoved = useHasJustMoved(index)
  // The two flags have opposite senses: isCameraOn true shows the plain camera, while isMuted true
  // shows the crossed-out microphone.
  const [Camera, Microphone] = [isCameraOn ? Video : VideoOff, isMuted ? MicOff : Mic]
  // A role without a word here gets no badge, whereas the details pane falls back to "Presenter".
  const roleWord = STAGE_ROLE_WORDS[role]
  return (
    <li
      className={cn(
        'flex items-center gap-2 rounded-xl border bg-card p-2 motion-safe:animate-rise',
        isSelected && 'border-primary bg-primary/10',
      )}
    >
      <button
        type="button"
        aria-pressed={isSelected}
        className="focus-ring flex min-w-0 grow items-center gap-3 rounded-lg text-left"
        onClick={onSelect}
      >
        <span
          aria-hidden
          className="relative grid h-12 w-16 shrink-0 place-items-center rounded-lg bg-stage-tile text-white/70"
        >
          <Camera className="size-5" />
          <span
            className={cn(
              'absolute top-1.5 right-1.5 size-2 rounded-full',
              isBackstage ? 'bg-warning' : 'bg-success',
            )}
          />
        </span>
        <span className="min-w-0">
          <span className="block truncate text-sm font-medium">{name}</span>
          <span className="mt-1 flex flex-wrap items-center gap-1.5 text-xs text-muted-foreground">
            {roleWord && <Badge variant="outline">{t(roleWord)}</Badge>}
            <Microphone aria-hidden className="size-3.5" />
            {isBackstage ? t('Backstage') : t('Live')}
          </span>
        </span>
      </button>
      {canBeStaged && (
        <Button
          size="sm"
          variant={isBackstage ? 'default' : 'outline'}
          disabled={hasJustMoved}
          onClick={() => press(() => move(props))}
        >
          {isBackstage ? t('Send Live') : t('Backstage')}
        </Button>
      )}
    </li>
  )
}

/**
 * The stage button depends on canBeStaged, as on the card, but removal is offered for any selected
 * row. Removal is handed over as a choice, not run directly like a move.
 */
function PresenterDetails({ row, people }: PresenterProps) {
  const t = useTranslation()
  const press = useReadPress(String(row.isBackstage))
  // Pairs of label and "is on", so isMuted is negated to match the camera: a muted person reads
  // false and gets the "Off" badge. The const assertion keeps the pairs as tuples, which lets the
  // destructuring below type each part separately.
  const checks = [
    [t('Camera'), row.isCameraOn],
    [t('Microphone'), !row.isMuted],
  ] as const
  return (
    <div className="grid content-start gap-2 rounded-xl border bg-card p-4 text-sm">
      <h3 className="text-base font-semibold wrap-anywhere">{row.name}</h3>
      <p>
        <span className="text-muted-foreground">{t('Role:')}</span>{' '}
        {t(STAGE_ROLE_WORDS[row.role] ?? 'Presenter')}
      </p>
      <p>
        <span className="text-muted-foreground">{t('Status:')}</span>{' '}
        {row.isBackstage ? t("Backstage (attendees can't see or hear them)") : t('Live')}
      </p>
      <h4 className="mt-2 text-xs font-semibold text-muted-foreground">{t('Tech Check')}</h4>
      {checks.map(([device, isOn]) => (
        <p key={device} className="flex items-center justify-between">
          {device}
          <Badge variant={isOn ? 'success' : 'destructive'}>{isOn ? t('On') : t('Off')}</Badge>
        </p>
      ))}
      {row.canBeStaged && (
        <Button className="mt-2" onClick={() => press(() => move({ row, people }))}>
          {row.isBackstage ? t('Send to Stage') : t('Send to Backstage')}
        </Button>
      )}
      <Button variant="ghost" className="text-destructive" onClick={() => void people.choose(row, REMOVE)}>
        {t('Remove from meeting')}
      </Button>
    </div>
  )
}

/**
 * Lists presenters wherever they are, plus anybody backstage whatever their role. A presenter who
 * is sent live stays in the list; somebody with another role who is sent live drops out of it, and
 * their details close.
 */
function BackstagePresenterList({ people }: { people: People }) {
  const t = useTranslation()
  const presenters = useLive(people.rows, (rows) =>
    rows.filter((row) => row.role === 'presenter' || row.isBackstage),
  )
  // Holds the id and not the row, because a stored row would go on showing old camera and stage
  // states after People replaces it.
  const [selectedId, setSelectedId] = useState<string | null>(null)
  // Undefined when nothing is selected or the person has left the list, which brings back the
  // placeholder. The id is kept, so the details reopen if the same id returns. Since the row comes
  // from this very array, the cards can compare it by identity.
  const selected = presenters.find(({ id }) => id === selectedId)
  return (
    <div className="grid grid-cols-1 gap-4 md:grid-cols-[minmax(0,3fr)_minmax(0,2fr)]">
      <header className="col-span-full">
        <h3 className="text-sm font-semibold">{t('Presenters ({count})', { count: presenters.length })}</h3>
        <p className="text-xs text-muted-foreground">{t("Backstage before they're sent live")}</p>
      </header>
      {presenters.length === 0 ? (
        <p className={EMPTY}>{t('No presenters have joined yet')}</p>
      ) : (
        <ul className="grid grid-cols-1 content-start gap-2">
          {presenters.map((row, index) => (
            <PresenterCard
              key={row.id}
              row={row}
              index={index}
              people={people}
              isSelected={row === selected}
              onSelect={() => setSelectedId(row.id)}
            />
          ))}
        </ul>
      )}
      {selected ? (
        <PresenterDetails key={selected.id} row={selected} people={people} />
      ) : (
        <p className={EMPTY}>{t('Select a presenter to view details')}</p>
      )}
    </div>
  )
}

/** Where a host checks the presenters and moves them between backstage and the stage. */
export function GreenRoomModal({
  isOpen,
  onClose,
  people,
}: {
  isOpen: boolean
  onClose: () => void
  people: People
}) {
  const t = useTranslation()
  return (
    <TitledDialog isOpen={isOpen} title={t('Green Room')} onClose={onClose} className="max-w-3xl">
      <BackstagePresenterList people={people} />
    </TitledDialog>
  )
}
