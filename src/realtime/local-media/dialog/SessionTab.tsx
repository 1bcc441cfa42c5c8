/*
 * Shows the switches that act on the whole session, followed by two sound settings of the user's
 * own. The session switches take their position from `host.controls` and send changes through
 * `host.onChange`, so they move only when the host facts change. The sound switches read and write
 * the stored studio settings instead.
 */
import { Bell, Users } from 'lucide-react'
import { useAction } from '@/components/actions/useAction'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { HostFacts } from './dialogProps'
import { SettingsSection, SettingSwitch, SettingsSwitchRow } from './SettingsRow'

/**
 * A missing `allowGuestScreenShare` counts as allowed; only an explicit false turns it off. Until
 * the controls are loaded the switch stands off and locked, so that default isn't shown too early.
 */
function GuestScreenShareSwitch({ host }: { host: HostFacts }) {
  const t = useTranslation()
  const isLoaded = host.areControlsLoaded
  // `isBusy` locks the switch while a change is under way.
  const { run, isBusy } = useAction(async (isAllowed: boolean) => {
    try {
      await host.onChange({ allowGuestScreenShare: isAllowed })
    } catch {
      // There is nothing to roll back after a failure, as the position comes from `host.controls`.
      toast.error(t('Could not update guest screen sharing'), { description: t('Please try again.') })
    }
  })
  return (
    <SettingsSwitchRow
      label={t('Guest screen sharing')}
      help={t('Guests can share their screen without asking.')}
      checked={isLoaded && host.controls.allowGuestScreenShare !== false}
      onChange={isLoaded && !isBusy ? run : undefined}
    />
  )
}

/**
 * Goes one way: once `transcriptionOff` is true, the row gets no `onChange` and the switch is
 * locked off.
 */
function TranscriptionSwitch({ host }: { host: HostFacts }) {
  const t = useTranslation()
  const isOn = host.controls.transcriptionOff !== true
  // Ignores the switch's new value, because it is handed over only while transcription is on and
  // so can only mean off.
  const turnOff = async () => {
    const isSure = await confirmDialog({
      title: text('Turn transcription off?'),
      description: text(
        'The transcript and live captions stop for the rest of this session, and it cannot be turned back on.',
      ),
      badge: text('Live transcription'),
      confirmLabel: text('Turn off transcription'),
      cancelLabel: text('Keep transcribing'),
      tone: 'warning',
      icon: 'mic',
    })
    if (isSure) host.onChange({ transcriptionOff: true })
  }
  return (
    <SettingsSwitchRow
      label={t('Live transcription')}
      help={isOn ? t('Needed for the transcript and live captions.') : t('Off for the rest of this session.')}
      checked={isOn}
      onChange={isOn ? turnOff : undefined}
    />
  )
}

export function SessionTab({ host }: { host: HostFacts }) {
  const t = useTranslation()
  return (
    <>
      <SettingsSection icon={Users} title={t('For everyone in this session')}>
        <GuestScreenShareSwitch host={host} />
        <TranscriptionSwitch host={host} />
      </SettingsSection>
      <SettingsSection icon={Bell} title={t('Sounds')}>
        <SettingSwitch
          name="waitingRoomJoinSound"
          label={t('Play a sound when a guest enters the waiting room')}
        />
        <SettingSwitch
          name="muteNotificationSoundsWhileRecording"
          label={t('Mute notification sounds while recording')}
        />
      </SettingsSection>
    </>
  )
}
