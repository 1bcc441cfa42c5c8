/*
 * Lets a person edit a working copy of their chat notification settings and hands it over only
 * when they save. The rows come from a static table, so each switch is bound to one boolean
 * setting by its key, and the urgent group is drawn for hosts only. Saving runs first, then the
 * browser's permission is read: if desktop notices were wanted but not granted, the dialog stays
 * open with a note and the switch turned off. Otherwise a finished save closes it.
 */
import { X } from 'lucide-react'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogFooter, DialogTitle } from '@/components/ui/Dialog'
import { Switch } from '@/components/ui/Switch'
import { text, useTranslation } from '@/lib/language/translate'
import { desktopNoticePermission, type ChatNotificationSettings } from './chatNotificationSettings'

/**
 * Every setting is a boolean, so any field named here can go straight into a switch.
 */
type Row = readonly [field: keyof ChatNotificationSettings, label: string, help: string]

/**
 * Labels are kept as untranslated texts and translated while drawing, so a change of language
 * needs no new table. Titles serve as React keys and must differ from each other.
 */
const GROUPS: readonly { title: string; isForHost?: true; rows: readonly Row[] }[] = [
  {
    title: text('New Messages'),
    rows: [
      ['newMessages', text('All messages'), text('Get notified for every new message')],
      ['privateOnly', text('Private messages only'), text('Only notify for direct messages')],
    ],
  },
  {
    title: text('Mentions'),
    rows: [['mentions', text('When someone mentions you'), text('@mentions in chat')]],
  },
  {
    title: text('Urgent Queries'),
    isForHost: true,
    rows: [
      ['urgentQueries', text('AI-detected urgent messages'), text('Get alerts for high-priority queries')],
    ],
  },
  {
    title: text('Sound & Visual'),
    rows: [
      ['sound', text('Play sound'), text('Audio notification for new messages')],
      ['desktop', text('Desktop notifications'), text('Browser push notifications')],
    ],
  },
]

interface FormProps {
  onClose: () => void
  /** Only the host is told of urgent messages. */
  isHost: boolean
  settings: ChatNotificationSettings
  /**
   * Gets the whole set of settings, not just the edited fields. The second argument tells whether
   * the urgent switch differs from its state at opening; a handler that has no use for it, like
   * the one ChatPanel passes, can ignore it.
   */
  onSave: (settings: ChatNotificationSettings, changes: { urgentQueriesChanged: boolean }) => Promise<void>
}

/**
 * Gives the reason why desktop notices stay off, or an empty string once permission is granted. A
 * prompt that was dismissed leaves the permission at "default" and gets the same text as a denial.
 * The result is a source text, which the form translates when it shows it.
 */
function noteOnDesktopNotices(): string {
  const permission = desktopNoticePermission()
  if (permission === 'unavailable')
    return text('Desktop notifications are not available in this browser, so that toggle was left off.')
  return permission === 'granted'
    ? ''
    : text('Desktop notification permission was not granted, so that toggle was left off.')
}

function SettingsForm({ onClose, isHost, settings, onSave }: FormProps) {
  const t = useTranslation()
  // Has no setter on purpose: it stays the baseline for the comparison in save, even when the
  // settings prop changes after saving.
  const [opened] = useState(settings)
  // Initial state is read at mount only, so later changes of the prop don't overwrite edits. It
  // also means that a fresh start at each opening depends on the form being mounted anew.
  const [copy, setCopy] = useState(settings)
  const [note, setNote] = useState('')
  const save = useAction(async () => {
    setNote('')
    // Must come before the permission is read, because saving is what asks the browser for it. If
    // it rejects, nothing below runs and the dialog stays open with the edits.
    await onSave(copy, { urgentQueriesChanged: copy.urgentQueries !== opened.urgentQueries })
    const refusal = copy.desktop ? noteOnDesktopNotices() : ''
    if (!refusal) return onClose()
    setNote(refusal)
    // Brings the switch in line with what was stored. For example, desktop is on, the browser
    // asks, the person declines: the setting is stored as off, the note appears and this turns the
    // switch off too.
    setCopy({ ...copy, desktop: false })
  })
  return (
    <>
      <div className="flex items-center justify-between gap-4">
        <DialogTitle>{t('Notification Settings')}</DialogTitle>
        <Button
          variant="ghost"
          size="icon"
          aria-label={t('Close notification settings')}
          className="-mr-2 text-muted-foreground"
          onClick={onClose}
        >
          <X aria-hidden />
        </Button>
      </div>
      {GROUPS.filter(({ isForHost }) => isHost || !isForHost).map(({ title, rows }) => (
        <fieldset key={title} className="min-w-0">
          <legend className="mb-1.5 text-xs font-medium text-muted-foreground">{t(title)}</legend>
          <div className="divide-y rounded-xl border">
            {rows.map(([field, label, help]) => (
              <label
                key={field}
                className="flex cursor-pointer items-center justify-between gap-4 px-3.5 py-2.5"
              >
                <span className="text-sm font-medium">
                  {t(label)}
                  <span className="block text-xs font-normal text-muted-foreground">{t(help)}</span>
                </span>
                <Switch
                  checked={copy[field]}
                  onCheckedChange={(isOn) => {
                    setCopy({ ...copy, [field]: isOn })
                    // The note speaks of the last save, so any new edit makes it outdated.
                    setNote('')
                  }}
                />
              </label>
            ))}
          </div>
        </fieldset>
      ))}
      {note && (
        <p role="alert" className="text-sm text-warning">
          {t(note)}
        </p>
      )}
      <DialogFooter>
        <Button variant="outline" disabled={save.isBusy} onClick={onClose}>
          {t('Cancel')}
        </Button>
        <Button disabled={save.isBusy} onClick={() => void save.run()}>
          {save.isBusy ? t('Saving…') : t('Save Changes')}
        </Button>
      </DialogFooter>
    </>
  )
}

/** Which chat activity should catch a person's attention. Each opening starts from the saved settings. */
export function ChatNotificationSettingsDialog({ isOpen, ...form }: FormProps & { isOpen: boolean }) {
  return (
    <Dialog open={isOpen} onOpenChange={form.onClose}>
      <DialogContent closeButton={false} aria-describedby={undefined} className="gap-4 sm:max-w-md">
        <SettingsForm {...form} />
      </DialogContent>
    </Dialog>
  )
}
