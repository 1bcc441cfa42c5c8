import type { AnyRecord } from '@protocol/fields'
import { Check, Copy } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@/components/ui/Select'
import { Switch } from '@/components/ui/Switch'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { useTranslation } from '@/lib/language/translate'
import { parseDateText } from '@/lib/time/clockTexts'
import type { AccessType, Recording } from '../../record/recording'
import { fileDateOf } from '../../record/recordingFormats'
import { ACCESS_LEVELS, describeAccess } from '../accessLevels'
import { LinkField } from '../LinkField'
import type { SharingForm } from './saveSharing'
import { type Sharing, useSharingForm } from './useSharingForm'

const DAY_MS = 86_400_000

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="flex flex-col gap-3 border-t pt-4">
    <h3 className="text-xs font-semibold tracking-wide text-muted-foreground uppercase">{title}</h3>
    {children}
  </section>
)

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
            <Button type="button" variant="outline" onClick={() => void copy()}>
              {isCopied ? <Check aria-hidden className="text-success" /> : <Copy aria-hidden />}
              {isCopied ? t('Copied!') : t('Copy')}
            </Button>
          </LinkField>
        )}
      </Field>
    )
  }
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
  return (
    <Section title={t('Access Control')}>
      <Field label={t('Who can view')} help={t(describeAccess(recording, form.access_type))}>
        {(field) => (
          <Select
            value={form.access_type}
            onValueChange={(level) => edit({ access_type: level as AccessType })}
          >
            <SelectTrigger {...field}>
              <SelectValue />
            </SelectTrigger>
            <SelectContent>
              {Object.entries(ACCESS_LEVELS).map(([level, { icon: Icon, label }]) => (
                <SelectItem key={level} value={level}>
                  <span className="flex items-center gap-2">
                    <Icon aria-hidden className="size-4 text-muted-foreground" />
                    {t(label)}
                  </span>
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        )}
      </Field>
      <CurrentLink sharing={sharing} />
    </Section>
  )
}

function Expiration({ sharing: { form, edit } }: { sharing: Sharing }) {
  const t = useTranslation()
  const [tomorrow] = useState(() => fileDateOf(new Date(Date.now() + DAY_MS)))
  const value = parseDateText(form.expires_at)?.toLocaleDateString(getIntlLocale(), { dateStyle: 'long' })
  return (
    <Section title={t('Expiration')}>
      <Field
        label={t('Expires On (Optional)')}
        help={value && t('This recording will stop being shared after {value}.', { value })}
      >
        {(field) => (
          <div className="flex gap-2">
            <Input
              {...field}
              type="date"
              min={tomorrow}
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

function AllowDownloads({ sharing: { form, edit } }: { sharing: Sharing }) {
  const t = useTranslation()
  const id = useId()
  return (
    <div className="flex items-center justify-between gap-4 border-t pt-4">
      <div>
        <label htmlFor={id} className="text-sm font-medium">
          {t('Allow Downloads')}
        </label>
        <p className="text-xs text-muted-foreground">
          {t('Enable viewers to download this recording from its share page.')}
        </p>
      </div>
      <Switch
        id={id}
        checked={form.download_enabled}
        onCheckedChange={(download_enabled) => edit({ download_enabled })}
      />
    </div>
  )
}

export interface RecordingSharingDialogProps {
  isOpen: boolean
  onClose: () => void
  recording: Recording | null
  /** Resolves to the answer of the share update. */
  onSave: (form: SharingForm) => Promise<AnyRecord>
}

function SharingFields({
  recording,
  onSave,
  onClose,
}: Omit<RecordingSharingDialogProps, 'isOpen'> & { recording: Recording }) {
  const t = useTranslation()
  const sharing = useSharingForm(recording, onSave, onClose)
  const { form, edit, save, isSaving } = sharing
  const hasName = form.name.trim() !== ''
  const isShared = form.access_type !== 'private'
  return (
    <form
      noValidate
      className="flex flex-col gap-4"
      onSubmit={(event) => {
        event.preventDefault()
        void save()
      }}
    >
      <Field label={t('Recording Name')} error={!hasName && t("Recording name can't be empty.")}>
        {(field) => (
          <Input
            {...field}
            maxLength={200}
            placeholder={t('Untitled Recording')}
            value={form.name}
            onChange={({ target }) => edit({ name: target.value })}
          />
        )}
      </Field>
      <AccessControl sharing={sharing} recording={recording} />
      <Expiration sharing={sharing} />
      <AllowDownloads sharing={sharing} />
      <DialogFooter className="mt-2">
        <Button type="button" variant="ghost" onClick={onClose}>
          {t('Cancel')}
        </Button>
        <Button type="submit" variant={isShared ? 'outline' : 'default'} disabled={isSaving || !hasName}>
          {isSaving ? t('Saving...') : t('Save Changes')}
        </Button>
        {isShared && (
          <Button type="button" disabled={isSaving || !hasName} onClick={() => void save({ andCopy: true })}>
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
  return (
    <Dialog open={isOpen} onOpenChange={actions.onClose}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{t('Recording Sharing')}</DialogTitle>
        </DialogHeader>
        <SharingFields key={recording.id} recording={recording} {...actions} />
      </DialogContent>
    </Dialog>
  )
}
