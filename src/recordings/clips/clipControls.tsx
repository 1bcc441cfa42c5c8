import { Check } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { ChoiceField } from '@/components/ui/ChoiceField'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { FolderMark } from '../folders/FolderRail'
import type { RecordingFolder } from '../folders/recordingFolders'

interface ClipDialogProps {
  title: string
  description: string
  /** Absent while the dialog must stay open. */
  onClose?: () => void
  className?: string
  children: ReactNode
}

/**
 * The frame of the clip dialogs. Each is mounted only while it is open: its fields are filled once,
 * and a reloaded list doesn't reset them.
 */
export function ClipDialog({ title, description, onClose, className, children }: ClipDialogProps) {
  return (
    <TitledDialog
      title={title}
      description={description}
      onClose={() => onClose?.()}
      className={cn('max-w-2xl max-sm:p-4', className)}
      closeButton={onClose !== undefined}
    >
      {children}
    </TitledDialog>
  )
}

export const folderChoices = (folders: readonly RecordingFolder[]) =>
  folders.map(({ id, name, color }): [string, ReactNode] => [
    id,
    <span key={id} className="flex items-center gap-2">
      <FolderMark color={color} />
      {name}
    </span>,
  ])

/** Not an empty value: the field would then go on showing its placeholder. */
const NO_FOLDER = 'none'

interface FolderFieldProps {
  label: string
  placeholder: string
  folders: readonly RecordingFolder[]
  /** Empty for none. */
  value: string
  onChange: (folderId: string) => void
}

export function FolderField({ folders, onChange, ...field }: FolderFieldProps) {
  const t = useTranslation()
  return (
    <ChoiceField
      {...field}
      choices={[[NO_FOLDER, t('No Folder')], ...folderChoices(folders)]}
      onChange={(id) => onChange(id === NO_FOLDER ? '' : id)}
    />
  )
}

/** A row or tile that is ticked as a whole. */
export function TickCard({
  isTicked,
  className,
  children,
  ...button
}: ComponentProps<'button'> & { isTicked: boolean }) {
  return (
    <button
      type="button"
      // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- an input cannot hold the card's content
      role="checkbox"
      aria-checked={isTicked}
      className={cn(
        'focus-ring flex w-full min-w-0 items-start gap-3 rounded-xl border p-3 text-left text-sm -outline-offset-2 transition-colors wrap-anywhere',
        isTicked ? 'border-highlight/50 bg-primary/10' : 'hover:bg-accent/50',
        className,
      )}
      {...button}
    >
      <span
        className={cn(
          'mt-px grid size-4.5 shrink-0 place-items-center rounded-full border',
          isTicked ? 'border-primary-edge bg-primary text-primary-foreground' : 'border-control',
        )}
      >
        {isTicked && <Check aria-hidden className="size-3 stroke-3" />}
      </span>
      <span className="flex min-w-0 flex-1 flex-col gap-1">{children}</span>
    </button>
  )
}

/** The list without the item when it holds it, else with it. */
export const toggled = <Item,>(list: readonly Item[], item: Item): Item[] =>
  list.includes(item) ? list.filter((one) => one !== item) : [...list, item]
