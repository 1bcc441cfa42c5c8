/*
 * Shows the dialog for a recording's name, access level, expiry and downloads. One `Sharing`
 * object from `useSharingForm` is handed down to the sections: they read its `form`, report
 * changes through `edit`, and hold no copy of the values. Saving is started from the footer or by
 * submitting the form, with or without copying the link. Much of the wording follows the edited
 * values and so describes what would hold after saving.
 */
import { type ReactNode, useState } from 'react'
import { DAY_MS } from '@protocol/durations'
import type { AnyRecord } from '@protocol/fields'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { ChoiceField } from '@/components/ui/ChoiceField'
import { DialogFooter } from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { SwitchRow } from '@/components/ui/SwitchRow'
import { TextField } from '@/components/ui/TextField'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import { parseDateText, toDateText } from '@/lib/time/clockTexts'
import { formatLongDay } from '@/lib/time/formats'
import { serverNow } from '@/lib/time/serverNow'
import type { AccessType, Recording } from '../../record/recording'
import { ACCESS_LEVELS, describeAccess } from '../accessLevels'
import { CopyLinkButton, LinkField } from '../LinkField'
import type { SharingForm } from './saveSharing'
import { type Sharing, useSharingForm } from './useSharingForm'

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="flex flex-col gap-3 border-t pt-4">
    <h3 className="text-xs font-semibold tracking-wide text-muted-foreground uppercase">{title}</h3>
    {children}
  </section>
)

/**
 * Shows one of four things, and the order of the checks decides which: an existing link first,
 * then the expiry warning, then nothing for a private recording, and otherwise the hint that
 * saving will activate the link.
 */
function CurrentLink({
  sharing: { form, edit, link, isExpired, isCopied, needsCopy, copy },
}: {
  sharing: Sharing
}) {
  const t = useTranslation()
  if (link) {
    return (
      <Field
        label={t('Current Share Link')}
        help={needsCopy && t('Sharing is active — tap Copy above to copy your link.')}
      >
        {(field) => (
          <LinkField {...field} value={link}>
            <CopyLinkButton isCopied={isCopied} onCopy={copy} />
          </LinkField>
        )}
      </Field>
    )
  }
  // Clearing the date edits the form and saves nothing yet. The button is left out when the form
  // has no date to clear.
  if (isExpired) {
    return (
      <Alert severity="warning">
        {t(
          'This share link has expired. Clear the expiration date or choose a future date, then click Save & Copy Link to reactivate it.',
        )}
        {form.expires_at && (
          <Button
            type="button"
            variant="outline"
            size="sm"
            className="mt-2 flex"
            onClick={() => edit({ expires_at: null })}
          >
            {t('Clear date')}
          </Button>
        )}
      </Alert>
    )
  }
  // The edited level counts here: choosing "Public Link" for a recording that has no link brings
  // up the hint before anything is saved.
  if (form.access_type === 'private') return null
  return (
    <Alert role="status" severity="info">
      {t('Click Save & Copy Link below to activate sharing and copy the link.')}
    </Alert>
  )
}

function AccessControl({ sharing, recording }: { sharing: Sharing; recording: Recording }) {
  const t = useTranslation()
  const { form, edit } = sharing
  // Given the level chosen in the form, so the explanation changes with the selection. For
  // 'private' it may still name the support link or the registrants.
  const whoWatches = t(describeAccess(recording, form.access_type))
  // Added for the shared levels alone, because choosing one opens more than the video to those who
  // can view.
  const whatElseIsShown = t('Its page also shows the transcript, the summary and the chat, with names.')
  return (
    <Section title={t('Access Control')}>
      <ChoiceField
        label={t('Who can view')}
        help={form.access_type === 'private' ? whoWatches : `${whoWatches} ${whatElseIsShown}`}
        value={form.access_type}
        choices={(Object.keys(ACCESS_LEVELS) as AccessType[]).map((level) => {
          // Renamed to `Icon` because JSX takes a lower-case tag for an HTML element.
          const { icon: Icon, label } = ACCESS_LEVELS[level]
          return [
            level,
            <span key={level} className="flex items-center gap-2">
              <Icon aria-hidden className="size-4 text-muted-foreground" />
              {t(label)}
            </span>,
          ]
        })}
        onChange={(access_type) => edit({ access_type })}
      />
      <CurrentLink sharing={sharing} />
    </Section>
  )
}

function Expiration({ sharing: { form, edit }, recording }: { sharing: Sharing; recording: Recording }) {
  const t = useTranslation()
  // Worked out once when the section mounts, so the earliest date offered stays the same while the
  // dialog is open. It rests on the server's time rather than on the device's clock.
  const [tomorrow] = useState(() => toDateText(new Date(serverNow() + DAY_MS)))
  const value = formatLongDay(parseDateText(form.expires_at))
  // Dates are compared as text, which works because year, month and day stand in that order with
  // fixed widths. No date becomes an empty text, which sorts before any date, so the help is
  // hidden. Today still counts as ahead, and a past date doesn't.
  const isAhead = (form.expires_at ?? '') >= toDateText(new Date(serverNow()))
  // A registrants' replay gets its own sentence, because the expiry ends the link but not the
  // registrants' access.
  const whatEnds =
    recording.isRegistrantsReplay === true
      ? t('The link stops working after {value}. People who registered for the event can still watch.', {
          value,
        })
      : t('This recording will stop being shared after {value}.', { value })
  // An emptied date input reports an empty text, which is turned into null so that the form knows
  // a single value for "no expiry". Going the other way, null is shown as an empty text to keep
  // the input controlled.
  return (
    <Section title={t('Expiration')}>
      <Field label={t('Expires On (Optional)')} help={isAhead && whatEnds}>
        {(field) => (
          <div className="flex gap-2">
            <Input
              {...field}
              type="date"
              min={tomorrow}
              // Without it, browsers take years of six digits.
              max="9999-12-31"
              value={form.expires_at ?? ''}
              onChange={({ target }) => edit({ expires_at: target.value || null })}
            />
            {form.expires_at && (
              <Button type="button" variant="ghost" onClick={() => edit({ expires_at: null })}>
                {t('Clear expiration')}
              </Button>
            )}
          </div>
        )}
      </Field>
    </Section>
  )
}

export interface RecordingSharingDialogProps {
  isOpen: boolean
  onClose: () => void
  recording: Recording | null
  /** Gets what was edited. Resolves to the answer of the share update. */
  onSave: (edits: Partial<SharingForm>) => Promise<AnyRecord>
}

/**
 * Narrows `recording` to one that exists, so the hook and the sections below needn't handle null.
 */
function SharingFields({
  recording,
  onSave,
  onClose,
}: Omit<RecordingSharingDialogProps, 'isOpen'> & { recording: Recording }) {
  const t = useTranslation()
  const sharing = useSharingForm(recording, onSave, onClose)
  const { form, edit, save, isSaving } = sharing
  // A name of spaces counts as empty. That disables both save buttons, and with the submit button
  // disabled, pressing Enter in a text field doesn't submit the form either.
  const hasName = form.name.trim() !== ''
  // Follows the edited level, not the saved one. Once a shared level is chosen, "Save & Copy Link"
  // appears as the main button and "Save Changes" steps back to an outline; going back to private
  // removes it.
  const isShared = form.access_type !== 'private'
  return (
    <form
      noValidate
      className="flex flex-col gap-4"
      onSubmit={(event) => {
        // Keeps the browser from submitting the form itself and loading a new page. This path
        // saves without asking for a copy, while the other button passes `true`.
        event.preventDefault()
        save()
      }}
    >
      <TextField
        label={t('Recording Name')}
        error={!hasName && t("Recording name can't be empty.")}
        maxLength={200}
        placeholder={t('Untitled Recording')}
        value={form.name}
        onChange={(typed) => edit({ name: typed })}
      />
      <AccessControl sharing={sharing} recording={recording} />
      <Expiration sharing={sharing} recording={recording} />
      <SwitchRow
        className="border-t pt-4"
        label={t('Allow Downloads')}
        hint={t('Enable viewers to download this recording from its share page.')}
        checked={form.download_enabled}
        onChange={(isOn) => edit({ download_enabled: isOn })}
      />
      <DialogFooter className="mt-2">
        <Button type="button" variant="ghost" onClick={onClose}>
          {t('Cancel')}
        </Button>
        <Button type="submit" variant={isShared ? 'outline' : 'default'} disabled={isSaving || !hasName}>
          {isSaving ? t('Saving...') : t('Save Changes')}
        </Button>
        {isShared && (
          <Button type="button" disabled={isSaving || !hasName} onClick={() => save(true)}>
            {isSaving ? t('Saving...') : t('Save & Copy Link')}
          </Button>
        )}
      </DialogFooter>
    </form>
  )
}

/** A recording's name, who may open its link, until when, and whether they may download it. */
export function RecordingSharingDialog({ isOpen, recording, ...actions }: RecordingSharingDialogProps) {
  const t = useTranslation()
  if (!recording) return null
  // The key gives each recording its own form state, so edits begun for one aren't carried over
  // when the dialog is handed another.
  return (
    <TitledDialog isOpen={isOpen} title={t('Recording Sharing')} onClose={actions.onClose}>
      <SharingFields key={recording.id} recording={recording} {...actions} />
    </TitledDialog>
  )
}
