/*
 * Lets a user create a room or change one in a dialog. `useRoomEditor` keeps two drafts, one for
 * the plain fields and one for the settings, and joins them into the form values that the inputs
 * show and that saving checks. Input changes go back to the drafts as partial edits. On submit the
 * values are checked locally, turned into a payload and given to `onSave`; success closes the
 * dialog, while a refusal becomes a fault on a field or on the form as a whole.
 */
import { firstText, recordOf, textOf, type AnyRecord } from '@protocol/fields'
import { OxaAutoJoinToggle } from '@/assistant/OxaAutoJoinToggle'
import { Form } from '@/components/forms/Form'
import { useDeletedRecord } from '@/components/forms/useDeletedRecord'
import { useDraft } from '@/components/forms/useDraft'
import { useForm, type FormFault } from '@/components/forms/useForm'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Button } from '@/components/ui/Button'
import { ChoiceField } from '@/components/ui/ChoiceField'
import { DialogFooter } from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Textarea } from '@/components/ui/Textarea'
import { TextField } from '@/components/ui/TextField'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { text } from '@/lib/language/translate'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { slugifyRoomName } from '@/lib/rooms/roomNames'
import { ROOM_TYPE_LABELS, roomTypeOfRecord } from '@/lib/rooms/roomTypes'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { getRoomKey, isRoomLive, type Room } from '../room'
import { ROOM_TYPE_DEFAULT_SETTINGS, ROOM_TYPE_DESCRIPTIONS } from '../roomTypeDefaults'
import { RecordSelect } from './RecordSelect'
import {
  buildRoomPayload,
  findSettingsFault,
  findSlugFault,
  ROOM_URL_TAKEN_MESSAGE,
  roomFormOf,
  trimSlug,
  type RoomForm,
} from './roomForm'
import { RoomSettingsFields } from './RoomSettingsFields'
import { usePermalinkCheck } from './usePermalinkCheck'

export interface RoomEditorProps {
  /** Null for a new room. While the editor is open it may change: fields that nobody touched follow it. */
  room: Room | null
  /**
   * Offered as presets. For a new room, the first one whose `is_default` is exactly true is chosen
   * in advance.
   */
  templates: readonly Room[]
  brandKits: readonly Room[]
  /**
   * May contain the room's own address: `findSlugFault` accepts that one before it looks at this
   * list.
   */
  existingSlugs: readonly string[]
  onCheckPermalink?: (slug: string) => Promise<boolean>
  /** Stores the payload, over the given room or as a new one. */
  onSave: (payload: AnyRecord, room: Room | null) => Promise<unknown>
  /**
   * Called after a successful save as well as when the user leaves the dialog.
   */
  onClose: () => void
}

/**
 * Turns a failed save into a fault that the form can show. A code beginning with ROOM_NAME_ puts
 * the message at the name, and a message about a taken URL becomes the page's own wording at the
 * address. Anything else has no field and concerns the whole form; a failure that is no Error, or
 * has an empty message, gets the general text.
 */
function faultOfRefusal(failure: unknown): FormFault {
  const message = (failure instanceof Error && failure.message) || text('Failed to save room.')
  if (textOf(recordOf(failure).code).startsWith('ROOM_NAME_')) return { field: 'name', message }
  return /room url is already taken/i.test(message)
    ? { field: 'slug', message: ROOM_URL_TAKEN_MESSAGE }
    : { message }
}

/** What the fields begin with. A new room gets the preset that its workspace has made the default. */
function openRoomForm(room: Room | null, presets: readonly Room[]): RoomForm {
  const preset = room ? undefined : presets.find(({ is_default: isDefault }) => isDefault === true)
  // Spreading an undefined preset adds nothing, so an existing room keeps the preset it has, even
  // if that is none.
  return { ...roomFormOf(room), ...(preset && { default_template_id: firstText(preset, 'id', '_id') }) }
}

function useRoomEditor(props: RoomEditorProps) {
  const { room, templates, existingSlugs, onCheckPermalink, onSave, onClose } = props
  const form = useForm()
  const { deletedId, find } = useDeletedRecord()
  const id = firstText(room ?? {}, 'id', '_id')
  // Null for a new room and also once the room turns out to be deleted. Saving then sends a
  // complete payload and creates a room instead of changing one.
  const stored = id === deletedId ? null : room
  // Computed from the current prop at each render, since the drafts and the comparisons below need
  // the room as it is now, not as it was when the dialog opened.
  const saved = openRoomForm(room, templates)
  const fields = useDraft<Omit<RoomForm, 'settings'>>(saved)
  const settings = useDraft(saved.settings)
  // A deleted room has taken its password along.
  const password = room && !stored && { has_password: false }
  // The override must come last. With `has_password` still true, a protected room would pass the
  // check with an empty password; set to false, it makes `findSettingsFault` ask for a new one.
  const values: RoomForm = { ...fields.values, settings: { ...settings.values, ...password } }
  // The checks use the trimmed address while the field keeps what was typed: "sales-" is checked
  // as "sales", yet the dash stays for someone about to type "sales-team".
  const slug = trimSlug(values.slug)
  const localFault = findSlugFault(slug, saved.slug, existingSlugs)
  const slugCheck = usePermalinkCheck(
    localFault || slug === saved.slug.toLowerCase() ? '' : slug,
    onCheckPermalink,
  )

  // Reports the first fault and stops, in the order name, address, settings. It doesn't wait for
  // `slugCheck`; an address that is refused on saving comes back through `faultOfRefusal`.
  function save() {
    // Shows the trimmed address in the field. `values` in this call still holds the untrimmed one,
    // which is why the payload trims it again.
    if (slug !== values.slug) fields.edit({ slug })
    if (!values.name.trim()) return form.report({ field: 'name', message: text('Give the room a name.') })
    const fault = localFault ? { field: 'slug', message: localFault } : findSettingsFault(values.settings)
    if (fault) return form.report(fault)
    void form.run(() => {
      // With `saved` as the starting point the payload holds just the changes; with null it holds
      // everything.
      const saving = onSave(buildRoomPayload(values, stored && saved), stored)
      const answer = stored ? find(id, saving) : saving
      // Calls `onClose` directly, because `close` in the dialog does nothing while the form is
      // busy and goes through `leave`. As the failure handler is the second argument of the same
      // `then`, an error thrown by `onClose` isn't reported as a refused save.
      return answer.then(onClose, (failure) => form.report(faultOfRefusal(failure)))
    })
  }

  return {
    form,
    values,
    change: fields.edit,
    changeSettings: settings.edit,
    save,
    slugCheck,
    /** Whether the room's link changes: guests may have kept the present one. */
    givesUpLink: saved.slug !== '' && slug !== saved.slug.toLowerCase(),
    /** A running session keeps the link by which its people came. */
    isLive: room !== null && isRoomLive(room),
    slugFault: localFault || (slugCheck === 'taken' ? ROOM_URL_TAKEN_MESSAGE : ''),
    isChanged: fields.isChanged || settings.isChanged,
    /** A new room's address follows its name until somebody types one. */
    rename(name: string) {
      // Compares with the old name, before the edit. Once somebody types a different address the
      // two no longer match, and later names leave it alone.
      const isFollowing = !room && values.slug === slugifyRoomName(values.name)
      // A fault reported for the old address would otherwise remain beside the new one.
      if (isFollowing) form.clear()
      fields.edit({ name, ...(isFollowing && { slug: slugifyRoomName(name) }) })
    },
    chooseType(type: string) {
      const roomType = roomTypeOfRecord({ type })
      fields.edit({ roomType })
      // A new room takes on the defaults of its type, over switches already set. An existing room
      // keeps its settings when its type changes.
      if (!room) settings.edit(ROOM_TYPE_DEFAULT_SETTINGS[roomType])
    },
  }
}

function NameFields({
  form,
  values,
  change,
  rename,
  chooseType,
  slugCheck,
  slugFault,
  givesUpLink,
  isLive,
}: ReturnType<typeof useRoomEditor>) {
  const t = useRoomTranslation()
  const link = toPublicAppUrl(values.slug)
  const oldLinkHelp = isLive
    ? t('{link} · The old link lets people in until the running session ends.', { link })
    : t('{link} · The old link will stop working.', { link })
  const linkHelp = givesUpLink ? oldLinkHelp : link
  const slugHelp = slugCheck === 'checking' ? t('Checking…') : linkHelp
  // Typed addresses are lowercased, and each run of other characters becomes one dash: "My Room!"
  // turns into "my-room-", whose last dash goes on saving. A fault reported by the form takes
  // precedence over the live `slugFault`.
  return (
    <>
      <TextField
        label={t('Room name')}
        error={form.errorOf('name')}
        name="name"
        maxLength={60}
        autoComplete="off"
        value={values.name}
        onChange={rename}
      />
      <Field
        label={t('Room URL')}
        help={slugHelp}
        error={form.errorOf('slug') || (slugFault && t(slugFault))}
        className="wrap-anywhere"
      >
        {(field) => (
          <Input
            {...field}
            name="slug"
            maxLength={60}
            autoComplete="off"
            value={values.slug}
            onChange={({ target }) =>
              change({ slug: target.value.toLowerCase().replaceAll(/[^a-z\d-]+/g, '-') })
            }
          />
        )}
      </Field>
      <ChoiceField
        label={t('Type')}
        help={t(ROOM_TYPE_DESCRIPTIONS[values.roomType])}
        value={values.roomType}
        choices={Object.entries(ROOM_TYPE_LABELS).map(([type, label]) => [type, t(label)])}
        onChange={chooseType}
      />
      <Field label={t('Description')}>
        {(field) => (
          <Textarea
            {...field}
            maxLength={200}
            value={values.description}
            onChange={({ target }) => change({ description: target.value })}
          />
        )}
      </Field>
    </>
  )
}

/** The dialog in which a room is created or changed. It is open for as long as it is mounted. */
export default function RoomEditor(props: RoomEditorProps) {
  const { room, templates, brandKits, onClose } = props
  const t = useRoomTranslation()
  const editor = useRoomEditor(props)
  const { form, values, change } = editor
  const leave = useUnsavedWork(editor.isChanged)
  // Does nothing during a save, so the dialog stays to show a possible refusal.
  const close = () => form.isBusy || void leave(onClose)
  const saveLabel = room ? t('Save changes') : t('Create Room')
  // A click outside is ignored once something has changed. The auto-join toggle needs a room key,
  // so a new room doesn't show it; it gets no part of the drafts.
  return (
    <TitledDialog
      title={room ? t('Room settings') : t('New room')}
      description={t('One permanent link, with the same settings every time.')}
      onClose={close}
      className="max-w-4xl pb-0"
      onInteractOutside={(event) => editor.isChanged && event.preventDefault()}
    >
      <Form form={form} onSubmit={editor.save}>
        <div className="grid grid-cols-1 items-start gap-6 md:grid-cols-2">
          <div className="flex flex-col gap-4">
            <NameFields {...editor} />
            <div className="grid grid-cols-2 gap-4">
              <Field label={t('Preset')}>
                {(field) => (
                  <RecordSelect
                    {...field}
                    records={templates}
                    placeholder={t('Select preset')}
                    value={values.default_template_id}
                    onChange={(id) => change({ default_template_id: id })}
                  />
                )}
              </Field>
              <Field label={t('Brand kit')}>
                {(field) => (
                  <RecordSelect
                    {...field}
                    records={brandKits}
                    placeholder={t('Select brand kit')}
                    value={values.default_brand_kit_id}
                    onChange={(id) => change({ default_brand_kit_id: id })}
                  />
                )}
              </Field>
            </div>
            {room && <OxaAutoJoinToggle roomId={getRoomKey(room)} />}
          </div>
          <RoomSettingsFields
            roomId={room ? getRoomKey(room) : ''}
            form={form}
            settings={values.settings}
            onChange={editor.changeSettings}
          />
        </div>
        <DialogFooter className="sticky bottom-0 -mx-6 border-t bg-popover px-6 py-4">
          <Button type="button" variant="outline" disabled={form.isBusy} onClick={close}>
            {t('Cancel')}
          </Button>
          <Button type="submit" disabled={form.isBusy}>
            {form.isBusy ? t('Saving...') : saveLabel}
          </Button>
        </DialogFooter>
      </Form>
    </TitledDialog>
  )
}
