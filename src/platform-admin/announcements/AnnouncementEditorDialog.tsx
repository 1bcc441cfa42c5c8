/*
 * Edits one announcement, new or existing, in a dialog with a live preview on top. The dialog owns
 * the form state; the preview reads it, and the fields send partial changes back through `edit`.
 * Submitting checks the link first, then creates the announcement or sends the differences from
 * the form as it was opened. After success the parent is told to reload and the dialog closes.
 */
import { ArrowRight, X } from 'lucide-react'
import { type ComponentProps, type FormEvent, useState } from 'react'
import { ANNOUNCEMENT_LENGTHS, type StaffAnnouncement } from '@protocol/staff'
import { useAction } from '@/components/actions/useAction'
import { useSendOnce } from '@/components/actions/useSendOnce'
import {
  ANNOUNCEMENT_STYLES,
  announcementStyleOf,
} from '@/components/chrome/announcements/announcementStyles'
import { CHROME_BAR_TONES, ChromeBar } from '@/components/chrome/ChromeBar'
import { changedFields } from '@/components/forms/changedFields'
import { useDeletedRecord } from '@/components/forms/useDeletedRecord'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { Label } from '@/components/ui/Label'
import { Switch } from '@/components/ui/Switch'
import { Textarea } from '@/components/ui/Textarea'
import { TextField } from '@/components/ui/TextField'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { safeLink } from '@/lib/safety/safeLink'
import { platformAdminApi } from '../client'
import { AdminSelect } from '../kit/controls'
import { type AnnouncementForm, formOf, payloadOf } from './announcementForm'

interface FormProps {
  form: AnnouncementForm
  /**
   * Merges the changes into the form of the current render, so fields that change together belong
   * in one call; a second call in the same event would overwrite the first.
   */
  edit: (changes: Partial<AnnouncementForm>) => void
}

/**
 * Trims the texts before it picks what to show: a message of spaces gives the sample sentence, and
 * the link badge appears once there is a link address, with a default label if none is typed.
 */
function AnnouncementPreview({ form }: Pick<FormProps, 'form'>) {
  const t = useTranslation()
  const { tone, icon } = announcementStyleOf(form.variant)
  return (
    <div className="shrink-0 overflow-hidden rounded-lg border border-b-0">
      <ChromeBar
        isOneLine
        tone={tone}
        icon={icon}
        actions={<X aria-hidden className="size-4 text-muted-foreground" />}
      >
        <span className="truncate">{form.message.trim() || t('Your announcement will look like this')}</span>
        {form.link_url.trim() && (
          <Badge variant="secondary" className="max-w-40">
            <span className="truncate">{form.link_label.trim() || t('Learn more')}</span>
            <ArrowRight aria-hidden />
          </Badge>
        )}
      </ChromeBar>
    </div>
  )
}

/**
 * Each style is a toggle button, marked as pressed when its id is the form's variant. They are of
 * type "button" because they sit inside the form, where a plain button would submit it.
 */
function StyleButtons({ form, edit }: FormProps) {
  const t = useTranslation()
  return (
    <fieldset className="flex flex-wrap gap-2 sm:col-span-2">
      <legend className="mb-2 text-sm font-medium">{t('Style')}</legend>
      {ANNOUNCEMENT_STYLES.map(({ id, label, tone, icon: Icon }) => (
        <Button
          key={id}
          type="button"
          size="sm"
          variant="outline"
          aria-pressed={id === form.variant}
          className={cn(id === form.variant && ['border-ring', CHROME_BAR_TONES[tone].bar])}
          onClick={() => edit({ variant: id })}
        >
          <Icon aria-hidden className={CHROME_BAR_TONES[tone].ink} />
          {t(label)}
        </Button>
      ))}
    </fieldset>
  )
}

function AnnouncementFields({
  form,
  edit,
  isNew,
  linkError,
}: FormProps & { isNew: boolean; linkError: string }) {
  const t = useTranslation()
  // Builds one text field tied to a form key. `more` is spread before value and onChange, so extra
  // attributes cannot replace the link to the form. The link address is the one field that can
  // show an error here.
  const line = (
    field: 'link_url' | 'link_label' | 'starts_at' | 'expires_at',
    label: string,
    more: ComponentProps<'input'>,
  ) => (
    <TextField
      label={label}
      error={field === 'link_url' && linkError}
      {...more}
      value={form[field]}
      onChange={(typed) => edit({ [field]: typed })}
    />
  )
  const toggle = (field: 'dismissible' | 'is_active', label: string) => (
    <Label className="flex items-center gap-3">
      <Switch checked={form[field]} onCheckedChange={(isOn) => edit({ [field]: isOn })} />
      {label}
    </Label>
  )
  // The wording of the last switch depends on the start: a new announcement without one reads
  // "Publish immediately", while one with a start, or an existing one, reads "Active". Both set
  // the same is_active field.
  return (
    <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
      <Field
        className="sm:col-span-2"
        label={t('Message')}
        help={`${form.message.length}/${ANNOUNCEMENT_LENGTHS.message}`}
      >
        {(attributes) => (
          <Textarea
            {...attributes}
            placeholder={t('What do users need to know?')}
            maxLength={ANNOUNCEMENT_LENGTHS.message}
            value={form.message}
            onChange={({ target }) => edit({ message: target.value })}
          />
        )}
      </Field>
      {line('link_url', t('Link URL (optional)'), { placeholder: 'https://', inputMode: 'url' })}
      {line('link_label', t('Link label'), {
        placeholder: t('Learn more'),
        maxLength: ANNOUNCEMENT_LENGTHS.linkLabel,
      })}
      <StyleButtons form={form} edit={edit} />
      <Field className="sm:col-span-2" label={t('Audience')}>
        {(attributes) => (
          <AdminSelect
            {...attributes}
            value={form.audience}
            onChange={(audience) => edit({ audience })}
            options={[['all', t('All users')]]}
          />
        )}
      </Field>
      {line('starts_at', t('Starts (optional)'), { type: 'datetime-local' })}
      {line('expires_at', t('Auto-hides (optional)'), { type: 'datetime-local' })}
      {toggle('dismissible', t('Users can dismiss it for good'))}
      {toggle('is_active', isNew && !form.starts_at ? t('Publish immediately') : t('Active'))}
    </div>
  )
}

interface AnnouncementEditorDialogProps {
  /** None for a new one. */
  announcement?: StaffAnnouncement
  onClose: () => void
  onSaved: () => void
}

/** Writes one announcement, under a preview of the bar. */
export function AnnouncementEditorDialog({
  announcement: edited,
  onClose,
  onSaved,
}: AnnouncementEditorDialogProps) {
  const t = useTranslation()
  const { deletedId, find } = useDeletedRecord()
  // Once the edited announcement is known to be deleted, the dialog treats it as a new one: title,
  // button and request switch to creating. The form state is separate, so the typed text stays and
  // can be saved again.
  const announcement = edited?.id === deletedId ? undefined : edited
  // Taken once, when the dialog mounts. The list behind it reloads by itself, and a fresh copy of
  // the announcement must not replace what is being typed or shift the base for the comparison on
  // saving.
  const [saved] = useState(() => formOf(announcement))
  const [form, setForm] = useState(saved)
  // Compares objects, not contents. The form starts as the very same object and each edit makes a
  // new one, so typing a letter and deleting it still counts as unsaved work.
  const leave = useUnsavedWork(form !== saved)
  const close = () => void leave(onClose)
  // Holds the exact text that was refused, so the error vanishes as soon as the link is edited and
  // returns if the same text is restored. It starts as null because an empty string would match an
  // empty link field and show the error at once.
  const [refusedLink, setRefusedLink] = useState<string | null>(null)
  const create = useSendOnce('announcement', platformAdminApi.createAnnouncement, onSaved)
  // Saves by one of two paths. An update passes the present payload and the one from the opened
  // form to changedFields, so the request is built from what differs; a creation sends the full
  // payload.
  async function store() {
    const payload = payloadOf(form)
    // A colleague may have taken the announcement down meanwhile.
    await (announcement
      ? find(
          announcement.id,
          platformAdminApi.updateAnnouncement(announcement.id, changedFields(payload, payloadOf(saved))),
        )
      : create(payload))
    // Reached only when the request succeeded, since a failure throws above. The parent uses it to
    // reload its list.
    onSaved()
  }
  // Closes through onClose directly, not through `close`: the form still differs from `saved`
  // after a successful save, so `close` would treat it as unsaved work.
  const save = useAction(store, {
    done: announcement ? t('Announcement saved') : t('Announcement created'),
    onDone: onClose,
  })
  // Stops the browser's own submit, which would reload the page. An empty link passes, as it is
  // optional. The check uses the trimmed link, but the untrimmed text is remembered, because the
  // error is matched against the raw field: " abc " is tested as "abc" and stored as " abc ".
  function submit(event: FormEvent) {
    event.preventDefault()
    const link = form.link_url.trim()
    if (link && !safeLink(link)) setRefusedLink(form.link_url)
    else void save.run()
  }
  return (
    <TitledDialog
      title={announcement ? t('Edit News Bar') : t('New News Bar')}
      description={t('Shown live across the app to every targeted, signed-in user. No deploy needed.')}
      onClose={close}
      className="sm:max-w-2xl"
    >
      <form className="flex min-w-0 flex-col gap-5" onSubmit={submit}>
        <AnnouncementPreview form={form} />
        <AnnouncementFields
          form={form}
          edit={(changes) => setForm({ ...form, ...changes })}
          isNew={!announcement}
          linkError={form.link_url === refusedLink ? t('Enter a web address that begins with https://') : ''}
        />
        <DialogFooter>
          <Button type="button" variant="outline" onClick={close}>
            {t('Cancel')}
          </Button>
          <Button type="submit" disabled={!form.message.trim() || save.isBusy}>
            {announcement ? t('Save') : t('Create')}
          </Button>
        </DialogFooter>
      </form>
    </TitledDialog>
  )
}
