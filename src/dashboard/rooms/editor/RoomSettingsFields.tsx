/*
 * Draws the settings of a room as a column of switches, some of which reveal further inputs while
 * they are on. It keeps no state: values come from `settings`, and each input reports a partial
 * change under its setting's name, which the owner merges. The same name also finds the input's
 * fault in the form.
 */
import type { ReactNode } from 'react'
import type { FormState } from '@/components/forms/useForm'
import type { InputProps } from '@/components/ui/Input'
import { SwitchRow, type SwitchRowProps } from '@/components/ui/SwitchRow'
import { TextField } from '@/components/ui/TextField'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { RoomBackgroundFields } from './RoomBackgroundFields'
import type { RoomFormSettings } from './roomForm'

/**
 * The names of the settings whose type fits `Value`. Names that don't fit map to never, which
 * disappears from the union, so `password_protected` is accepted for a switch and `exit_url` for a
 * text field, but not the other way round.
 */
type NameOf<Value> = {
  [Name in keyof RoomFormSettings]: RoomFormSettings[Name] extends Value ? Name : never
}[keyof RoomFormSettings]

interface RowProps extends SwitchRowProps {
  /** Shown while the switch is on. */
  children?: ReactNode
}

/**
 * Switching off removes the inputs but not their values, which reappear when it is switched on
 * again.
 */
const SettingRow = ({ children, ...row }: RowProps) => (
  <div className="flex flex-col gap-4 p-4">
    <SwitchRow {...row} />
    {row.checked && children}
  </div>
)

interface RoomSettingsFieldsProps {
  /** Empty for a new room. */
  roomId: string
  form: FormState
  settings: RoomFormSettings
  onChange: (changes: Partial<RoomFormSettings>) => void
}

/** Who gets into a room, and what its guests are offered. */
export function RoomSettingsFields({ roomId, form, settings, onChange }: RoomSettingsFieldsProps) {
  const t = useRoomTranslation()
  const switches = (name: NameOf<boolean>) => ({
    checked: settings[name],
    onChange: (isOn: boolean) => onChange({ [name]: isOn }),
  })
  // `input` is spread before the name, value and handler, so it can't replace them. The name must
  // equal the `field` of a fault from `findSettingsFault`, or the message won't appear here.
  const field = (name: NameOf<string>, label: string, input: InputProps, help?: string) => (
    <TextField
      label={label}
      help={help}
      error={form.errorOf(name)}
      {...input}
      name={name}
      value={settings[name]}
      onChange={(typed) => onChange({ [name]: typed })}
    />
  )
  const address = { type: 'url', placeholder: 'https://' }
  // With a stored password an empty field passes the check. Otherwise one is required: 9
  // characters are refused, 10 to 64 pass the length check.
  const passwordHelp = settings.has_password
    ? t('Leave empty to keep the current password.')
    : t('10 to 64 characters, with uppercase, lowercase, number, and symbol.')
  // `findSettingsFault` checks a nested input just while its switch is on, so a fault it finds
  // belongs to an input that is visible at that moment.
  return (
    <div className="divide-y rounded-xl border">
      <SettingRow
        label={t('Waiting room')}
        hint={t('Guests wait until you let them in.')}
        {...switches('waiting_room_enabled')}
      />
      <SettingRow
        label={t('Require a password')}
        hint={t(
          'The link alone lets nobody in, not even people you have already invited. No email tells them the password.',
        )}
        {...switches('password_protected')}
      >
        {field(
          'password',
          t('Room password'),
          { type: 'password', autoComplete: 'new-password' },
          passwordHelp,
        )}
      </SettingRow>
      <SettingRow
        label={t('Allow recording')}
        hint={t('Hosts can record sessions here.')}
        {...switches('allow_recording')}
      />
      <SettingRow
        label={t('Exit page')}
        hint={t(
          'Send guests to a page of yours when the host ends the meeting. The audience of a webinar or live stream sees the usual exit page.',
        )}
        {...switches('exit_url_enabled')}
      >
        {field('exit_url', t('Exit URL'), address)}
      </SettingRow>
      <SettingRow
        label={t('Custom button')}
        hint={t(
          "Show guests a link during the session. The audience of a webinar or live stream doesn't see it.",
        )}
        {...switches('custom_button_enabled')}
      >
        {field('custom_button_text', t('Button text'), { maxLength: 40 })}
        {field('custom_button_url', t('Custom button URL'), address)}
      </SettingRow>
      <SettingRow
        label={t('Room background')}
        hint={t('Offer everybody the same background for their camera.')}
        {...switches('custom_background_enabled')}
      >
        <RoomBackgroundFields roomId={roomId} settings={settings} onChange={onChange} />
      </SettingRow>
    </div>
  )
}
