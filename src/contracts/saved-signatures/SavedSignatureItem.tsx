/*
 * Shows a saved mark with its name and the means to rename it, make it the default or delete it.
 * Changes go out through onChange and the entry comes back through the props, so nothing here
 * alters the entry itself. The item switches between the action buttons and the rename form, and
 * its fieldset disables the controls of both at once.
 */
import { useState } from 'react'
import type { SavedSignatureEntry } from '@protocol/contracts/savedSignatures'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { NativeSelectField } from '../controls/labeledFields'
import { SignaturePreview } from './SignaturePreview'
import type { SavedSignatures } from './useSavedSignatures'

interface SavedSignatureItemProps {
  entry: SavedSignatureEntry
  /** All of the same kind. */
  entries: readonly SavedSignatureEntry[]
  /**
   * Without one, no entry carries the badge and a delete asks for no replacement.
   */
  defaultId: string | null | undefined
  disabled: boolean
  /**
   * Its promise tells whether the change was stored, which the rename form waits for.
   */
  onChange: SavedSignatures['change']
}

function RenameForm({ entry, onChange, onDone }: SavedSignatureItemProps & { onDone: () => void }) {
  const t = useTranslation()
  // A draft that starts from the current name and is lost with the form on cancel.
  const [label, setLabel] = useState(entry.label)
  return (
    <form
      className="grid gap-2"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        // The form closes when the name is stored, so a failed save leaves the typed text for
        // another try. Spaces alone pass the required check, but the trimmed name is then empty
        // and keeps the save button disabled.
        void onChange('edit', entry.id, { label: label.trim() }).then((isStored) => isStored && onDone())
      }}
    >
      <TextField
        required
        // oxlint-disable-next-line jsx-a11y/no-autofocus -- it takes the place of the button that was pressed
        autoFocus
        label={t('New name for {label}', { label: entry.label })}
        maxLength={100}
        value={label}
        onChange={setLabel}
      />
      <div className="flex gap-2">
        <Button type="submit" size="sm" disabled={!label.trim()}>
          {t('Save name')}
        </Button>
        <Button type="button" variant="ghost" size="sm" onClick={onDone}>
          {t('Cancel')}
        </Button>
      </div>
    </form>
  )
}

function Actions({
  entry,
  entries,
  defaultId,
  onChange,
  onRename,
}: SavedSignatureItemProps & { onRename: () => void }) {
  const t = useTranslation()
  const [chosenId, setChosenId] = useState('')
  const isDefault = entry.id === defaultId
  // Deleting the default needs a successor: with three entries, the other two are offered. For
  // other entries, or a default that stands alone, the list is empty and Delete works at once.
  const replacements = isDefault ? entries.filter(({ id }) => id !== entry.id) : []
  // Looked up anew in each render, so a chosen entry that has gone in the meantime counts as no
  // choice, and Delete is disabled again if others remain. It is undefined too when the entry
  // isn't the default.
  const replacementDefaultId = replacements.find(({ id }) => id === chosenId)?.id
  return (
    <>
      <div className="flex flex-wrap gap-1.5">
        <Button type="button" variant="outline" size="sm" onClick={onRename}>
          {t('Rename')}
        </Button>
        {!isDefault && (
          <Button
            type="button"
            variant="outline"
            size="sm"
            onClick={() => void onChange('edit', entry.id, { makeDefault: true })}
          >
            {t('Make default')}
          </Button>
        )}
        <Button
          type="button"
          variant="ghost"
          size="sm"
          className="ml-auto text-destructive"
          disabled={replacements.length > 0 && !replacementDefaultId}
          onClick={() => void onChange('delete', entry.id, { replacementDefaultId })}
        >
          {t('Delete')}
        </Button>
      </div>
      {replacements.length > 0 && (
        <NativeSelectField
          label={
            <span className="text-xs font-normal text-muted-foreground">
              {t('Replacement default if you delete this entry')}
            </span>
          }
          value={replacementDefaultId ?? ''}
          onChange={setChosenId}
        >
          <option value="">{t('Choose a replacement')}</option>
          {replacements.map(({ id, label }) => (
            <option key={id} value={id}>
              {label}
            </option>
          ))}
        </NativeSelectField>
      )}
    </>
  )
}

/** One saved signature, or one set of initials. */
export function SavedSignatureItem(props: SavedSignatureItemProps) {
  const { entry } = props
  const { label } = entry
  const t = useTranslation()
  // Holds the name at which renaming began, not a flag. When the entry's name changes, say from
  // Work to Home, the two differ and the form closes by itself, even if the change came from
  // elsewhere.
  const [renamedLabel, setRenamedLabel] = useState<string | null>(null)
  const alt =
    entry.kind === 'signature'
      ? t('Saved signature named {label}', { label })
      : t('Saved initials named {label}', { label })
  return (
    <fieldset
      aria-label={label}
      disabled={props.disabled}
      className="flex min-w-0 flex-col gap-3 rounded-xl border p-3"
    >
      <SignaturePreview mark={entry} alt={alt} />
      <div className="flex h-5.5 items-center justify-between gap-2">
        <span className="truncate text-sm font-medium">{label}</span>
        {entry.id === props.defaultId && <Badge variant="success">{t('Default')}</Badge>}
      </div>
      {renamedLabel === label ? (
        <RenameForm {...props} onDone={() => setRenamedLabel(null)} />
      ) : (
        <Actions {...props} onRename={() => setRenamedLabel(label)} />
      )}
    </fieldset>
  )
}
