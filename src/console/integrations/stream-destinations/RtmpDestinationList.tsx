/*
 * Draws the list of a platform's streaming destinations, from which one is picked for editing,
 * deleted or newly begun. It keeps no state: the form, the running deletion and the busy flag come
 * in as props, and each choice goes back through a callback. The form's id links the list to the
 * editor: it marks the saved entry being edited, and without an id a dashed entry stands for the
 * unsaved draft. Destinations marked read-only are plain text, with no button or menu.
 */
import { EllipsisVertical, Pencil, Plus, Trash2 } from 'lucide-react'
import type { RtmpDestination } from '@/components/streaming/savedDestinations'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { RtmpDestinationForm } from './rtmpForm'

/**
 * Shared by the saved entries and the draft, so that both have the same spacing and focus ring.
 */
const ENTRY = 'focus-ring min-w-0 rounded-xl px-3 py-2 text-left'

interface RtmpDestinationListProps {
  platformName: string
  destinations: readonly RtmpDestination[]
  /**
   * Only read here: its id tells which entry is being edited, and its label names the draft.
   */
  form: RtmpDestinationForm
  /**
   * Null when nothing is being deleted. Only the entry with this id fades and spins.
   */
  deletingId: string | null
  /**
   * Switches off the options menu of each entry. Picking an entry by its main button and starting
   * a new one stay possible.
   */
  isBusy: boolean
  onNew: () => void
  onSelect: (destination: RtmpDestination) => void
  /**
   * Called straight from the menu, with no question asked here first.
   */
  onDelete: (destination: RtmpDestination) => void
}

/**
 * Takes the props of the whole list besides its own destination, and works out from the shared ids
 * whether it is the one being edited or deleted.
 */
function SavedEntry({ destination, ...list }: RtmpDestinationListProps & { destination: RtmpDestination }) {
  const t = useTranslation()
  const { id, label, rtmpUrl, enabled } = destination
  // An empty label falls back to the platform's name too, which is why this is not `??`.
  const name = label || list.platformName
  const isEdited = list.form.id === id
  const isDeleting = list.deletingId === id
  // The entry and its menu are siblings because a button may not contain another button. The
  // aria-label replaces the text inside the main button for screen readers, so it has to say
  // enabled or disabled, which is otherwise shown only by the colour of the dot.
  return (
    <li
      className={cn(
        'flex items-center rounded-xl border pr-1 transition',
        isEdited ? 'border-primary bg-primary/10' : 'hover:bg-accent/50',
        isDeleting && 'opacity-50',
      )}
    >
      <button
        type="button"
        aria-pressed={isEdited}
        aria-label={`${name}, ${enabled ? t('Enabled') : t('Disabled')}`}
        className={cn(ENTRY, 'flex-1')}
        onClick={() => list.onSelect(destination)}
      >
        <span className="flex items-center gap-2 text-sm font-medium">
          <span
            className={cn('size-2 shrink-0 rounded-full', enabled ? 'bg-success' : 'bg-muted-foreground')}
          />
          <span className="truncate">{name}</span>
        </span>
        <span className="block truncate font-mono text-xs text-muted-foreground">{rtmpUrl}</span>
      </button>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button
            variant="ghost"
            size="icon"
            disabled={list.isBusy}
            aria-label={t('Options for {name}', { name })}
          >
            {isDeleting ? <Spinner /> : <EllipsisVertical aria-hidden />}
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          <DropdownMenuItem onSelect={() => list.onSelect(destination)}>
            <Pencil aria-hidden />
            {t('Edit')}
          </DropdownMenuItem>
          <DropdownMenuItem variant="destructive" onSelect={() => list.onDelete(destination)}>
            <Trash2 aria-hidden />
            {t('Delete {name}', { name })}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
    </li>
  )
}

/** A platform's saved destinations, and the draft while one is written. */
export function RtmpDestinationList(props: RtmpDestinationListProps) {
  const t = useTranslation()
  const { destinations, form, onNew } = props
  // The draft entry appears while the form has no id, and pressing it calls onNew just as the
  // button above does. A label of only spaces is trimmed to nothing and shows as "New
  // destination". Read-only destinations count as saved, so the closing hint appears only when the
  // list is wholly empty.
  return (
    <section className="flex min-w-0 flex-col gap-2 self-start md:sticky md:top-0">
      <h3 className="text-sm font-semibold">{t('Your destinations')}</h3>
      <Button variant="outline" onClick={onNew}>
        <Plus aria-hidden />
        {t('New destination')}
      </Button>
      {!form.id && (
        <button
          type="button"
          aria-pressed
          className={cn(ENTRY, 'border border-dashed border-primary bg-primary/10')}
          onClick={onNew}
        >
          <span className="block truncate text-sm font-medium">
            {form.label.trim() || t('New destination')}
          </span>
          <span className="block text-xs text-muted-foreground">{t('Not saved yet')}</span>
        </button>
      )}
      <ul className="flex flex-col gap-2 empty:hidden">
        {destinations.map((destination) =>
          destination.isReadOnly ? (
            <li key={destination.id} className="rounded-xl border px-3 py-2">
              <p className="truncate text-sm font-medium">{destination.label || props.platformName}</p>
              <p className="text-xs text-muted-foreground">
                {t('This belongs to a colleague: you can stream to it, but not change it.')}
              </p>
            </li>
          ) : (
            <SavedEntry key={destination.id} {...props} destination={destination} />
          ),
        )}
      </ul>
      {destinations.length === 0 && (
        <p className="text-xs text-muted-foreground">
          {t('Nothing saved yet. Fill in the form to add your first one.')}
        </p>
      )}
    </section>
  )
}
