/*
 * Builds two cards from shared setting rows. The color mode and the two join switches read and
 * write the stored studio settings by name, while the two view switches show state owned by
 * whoever passes `view` and call back to flip it.
 */
import { DoorOpen, Palette } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import type { ViewFacts } from './dialogProps'
import { SettingSelect, SettingsSection, SettingSwitch, SettingsSwitchRow } from './SettingsRow'

/**
 * Without `view` the two view switches are left out and the stored settings remain. Both toggles
 * drop the switch's new value, so the owner must flip its own state.
 */
export function GeneralTab({ view }: { view: ViewFacts | undefined }) {
  const t = useTranslation()
  return (
    <>
      <SettingsSection icon={Palette} title={t('Appearance')}>
        <SettingSelect
          name="colorMode"
          label={t('Color mode')}
          names={{ dark: t('Dark'), light: t('Light'), auto: t('Same as my device') }}
        />
        {view && (
          <>
            <SettingsSwitchRow
              label={t('Hide self view')}
              help={t('Others still see you.')}
              checked={view.hideSelfView}
              onChange={() => view.onToggleHideSelfView()}
            />
            <SettingsSwitchRow
              label={t('Hide participants without video')}
              help={t('You still hear them.')}
              checked={view.hideNoVideoParticipants}
              onChange={() => view.onToggleHideNoVideoParticipants()}
            />
          </>
        )}
      </SettingsSection>
      <SettingsSection icon={DoorOpen} title={t('When you join')}>
        <SettingSwitch name="muteOnJoin" label={t('Join with my microphone muted')} />
        <SettingSwitch name="cameraOffOnJoin" label={t('Join with my camera off')} />
      </SettingsSection>
    </>
  )
}
