import { Check } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/components/ui/Dialog'
import { Field, type FieldProps } from '@/components/ui/Field'
import {
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  type SelectTriggerProps,
  SelectValue,
} from '@/components/ui/Select'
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

/** The frame of the clip dialogs. Each is mounted while it is open, so it is filled once and no list's poll resets it. */
export function ClipDialog({ title, description, onClose, className, children }: ClipDialogProps) {
  return (
    <Dialog open onOpenChange={() => onClose?.()}>
      <DialogContent className={cn('max-w-2xl max-sm:p-4', className)} closeButton={onClose !== undefined}>
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription>{description}</DialogDescription>
        </DialogHeader>
        {children}
      </DialogContent>
    </Dialog>
  )
}

interface ChoiceProps<Value extends string> {
  value: Value
  choices: readonly (readonly [value: Value, label: ReactNode])[]
  onChange: (value: Value) => void
  placeholder?: string
  disabled?: boolean
}

/** One choice out of a list. */
export function Choice<Value extends string>({
  value,
  choices,
  onChange,
  placeholder,
  disabled,
  ...trigger
}: ChoiceProps<Value> & Omit<SelectTriggerProps, 'value' | 'onChange'>) {
  return (
    <Select value={value} disabled={disabled} onValueChange={(chosen) => onChange(chosen as Value)}>
      <SelectTrigger {...trigger}>
        <SelectValue placeholder={placeholder} />
      </SelectTrigger>
      <SelectContent>
        {choices.map(([choice, label]) => (
          <SelectItem key={choice} value={choice}>
            {label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}

export function ChoiceField<Value extends string>({
  label,
  help,
  ...choice
}: ChoiceProps<Value> & Pick<FieldProps, 'label' | 'help'>) {
  return (
    <Field label={label} help={help}>
      {(field) => <Choice {...field} {...choice} />}
    </Field>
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
