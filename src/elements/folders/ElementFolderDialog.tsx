/*
 * Shows a form for a folder's name and color, for a new folder as well as for an existing one.
 * Both values live in local state until submitting, when the trimmed name is checked and either a
 * message appears at the field or `onSave` gets the values. The dialog never closes itself: Cancel
 * and dismissal call `onClose`, and after a save the caller has to unmount it.
 */
import { Check, Folder } from 'lucide-react'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Form } from '@/components/forms/Form'
import { useForm } from '@/components/forms/useForm'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogFooter, DialogTitle } from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { useTranslation } from '@/lib/language/translate'
import type { ElementFolder } from '../records/common/elementRecord'
import {
  DEFAULT_FOLDER_COLOR,
  FOLDER_COLORS,
  FOLDER_NAME_MAX_LENGTH,
  folderNameFault,
} from '../records/common/folderRules'

/**
 * Keeps no state of its own. The swatch whose string equals `value` exactly is marked, so a stored
 * color outside `FOLDER_COLORS` leaves them all unmarked, yet is kept until another is chosen.
 */
function ColorChoice({ value, onChange }: { value: string; onChange: (color: string) => void }) {
  const t = useTranslation()
  return (
    <fieldset>
      <legend className="mb-2.5 text-sm leading-none font-medium">{t('Color')}</legend>
      <div className="grid grid-cols-8 gap-2">
        {FOLDER_COLORS.map((color) => (
          <button
            key={color}
            type="button"
            aria-label={t('Select color {color}', { color })}
            aria-pressed={color === value}
            style={{ backgroundColor: color }}
            onClick={() => onChange(color)}
            className="focus-ring grid aspect-square place-items-center rounded-lg text-white ring-foreground ring-offset-popover transition hover:scale-105 aria-pressed:ring-2 aria-pressed:ring-offset-2"
          >
            {color === value && <Check aria-hidden className="size-4" />}
          </button>
        ))}
      </div>
    </fieldset>
  )
}

interface ElementFolderDialogProps {
  /** The folder to rename; none for a new one. */
  folder?: ElementFolder | null
  /** The caller closes the dialog once the folder is saved. */
  onSave: (fields: { name: string; color: string }) => Promise<unknown>
  onClose: () => void
}

/** Asks for a folder's name and color. It is open while it is mounted. */
export function ElementFolderDialog({ folder, onSave, onClose }: ElementFolderDialogProps) {
  const t = useTranslation()
  // Read from `folder` on mounting only. Another folder passed to a mounted dialog would not
  // change the fields, so it needs a fresh mount.
  const [name, setName] = useState(folder?.name ?? '')
  // An empty color falls back to the default as well, hence `||`. The icon's background appends
  // `20` as alpha, which works for six-digit hex: `#336699` becomes `#33669920`, about an eighth
  // opaque.
  const [color, setColor] = useState(folder?.color || DEFAULT_FOLDER_COLOR)
  const form = useForm()
  const save = useAction(onSave)
  const submit = () => {
    // Checks the same trimmed text that is sent. For '  Tea ' that is 'Tea', although the counter
    // over the field shows 6, as it counts the spaces too.
    const message = folderNameFault(name.trim())
    // A fault goes to the name field, where `errorOf('name')` reads it, and `onSave` isn't called.
    if (message) form.report({ field: 'name', message })
    else void save.run({ name: name.trim(), color })
  }
  // Gives way to the busy text while `save` runs.
  const saveLabel = folder ? t('Save Changes') : t('Create Folder')
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent closeLabel={t('Close dialog')} className="max-w-md" aria-describedby={undefined}>
        <div className="flex items-center gap-3 pr-8">
          <span
            className="grid size-10 place-items-center rounded-xl"
            style={{ color, backgroundColor: `${color}20` }}
          >
            <Folder aria-hidden className="size-5 fill-current/30 dark:brightness-150" />
          </span>
          <DialogTitle>{folder ? t('Rename Folder') : t('Create Folder')}</DialogTitle>
        </div>
        <Form form={form} className="relative" onSubmit={submit}>
          <span className="absolute top-0 right-0 text-xs leading-none text-muted-foreground tabular-nums">{`${name.length}/${FOLDER_NAME_MAX_LENGTH}`}</span>
          <Field label={t('Folder Name')} error={form.errorOf('name')}>
            {(field) => (
              <Input
                {...field}
                name="name"
                // oxlint-disable-next-line jsx-a11y/no-autofocus -- the dialog opens on its one field
                autoFocus
                maxLength={FOLDER_NAME_MAX_LENGTH}
                placeholder={t('e.g., Webinar Assets')}
                value={name}
                onChange={({ target }) => setName(target.value)}
              />
            )}
          </Field>
          <ColorChoice value={color} onChange={setColor} />
          <DialogFooter>
            <Button type="button" variant="outline" onClick={onClose}>
              {t('Cancel')}
            </Button>
            <Button type="submit" disabled={save.isBusy}>
              {save.isBusy ? t('Saving...') : saveLabel}
            </Button>
          </DialogFooter>
        </Form>
      </DialogContent>
    </Dialog>
  )
}
