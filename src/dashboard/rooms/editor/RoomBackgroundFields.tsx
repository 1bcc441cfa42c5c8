import type { BackgroundChoice } from '@/components/backgrounds/backgroundChoice'
import { getRoomOfferedBackground } from '@/components/backgrounds/backgroundRecords'
import { findCatalogItem } from '@/components/backgrounds/catalog'
import { RoomBackgroundPicker } from '@/components/backgrounds/RoomBackgroundPicker'
import { useRoomBackground } from '@/components/backgrounds/useRoomBackground'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { useTranslation } from '@/lib/language/translate'
import { useAuth } from '@/lib/session/AuthProvider'
import { getUserId } from '@/lib/session/user'
import { BLANK_SETTINGS, type RoomFormSettings } from './roomForm'

interface RoomBackgroundFieldsProps {
  /** Empty for a new room, which has no pictures of its own yet. */
  roomId: string
  settings: RoomFormSettings
  onChange: (changes: Partial<RoomFormSettings>) => void
}

function settingsOf(choice: BackgroundChoice | null): Partial<RoomFormSettings> {
  if (!choice) return { custom_background_enabled: false }
  return choice.mode === 'color'
    ? {
        meeting_background_type: 'solid',
        meeting_background_solid: choice.color ?? BLANK_SETTINGS.meeting_background_solid,
        meeting_background_image: '',
      }
    : { meeting_background_type: 'image', meeting_background_image: choice.url ?? '' }
}

/** The state of the background picker. Its choice is the room's setting, not the user's own. */
function useOfferedBackground({ roomId, settings, onChange }: RoomBackgroundFieldsProps) {
  const t = useTranslation()
  const { user } = useAuth()
  // Only the user's id: their own background must not become the room's.
  const state = useRoomBackground({ roomId, currentUser: user && { id: getUserId(user) }, remember: false })
  // A room without a picture offers its color, even if it names no type.
  const type = settings.meeting_background_image ? settings.meeting_background_type : 'solid'
  const choice = getRoomOfferedBackground({ settings: { ...settings, meeting_background_type: type } })
  const isShown =
    !choice?.url || findCatalogItem({ ...choice }) || state.backgrounds.some(({ url }) => url === choice.url)
  return {
    ...state,
    choice,
    offeredBackground: null,
    backgrounds: isShown
      ? state.backgrounds
      : [{ ...choice, name: t('Room background') }, ...state.backgrounds],
    select(next: BackgroundChoice | null) {
      state.select(next)
      onChange(settingsOf(next))
    },
    add(record: unknown) {
      const added = state.add(record)
      onChange(settingsOf(added))
      return added
    },
  }
}

/** The background that a room offers: a scene, a picture of its own, or any color. */
export function RoomBackgroundFields(props: RoomBackgroundFieldsProps) {
  const t = useTranslation()
  const background = useOfferedBackground(props)
  const color = background.choice?.color
  return (
    <>
      <RoomBackgroundPicker background={background} canUpload />
      {color && (
        <Field label={t('Room color')}>
          {(field) => (
            <Input
              {...field}
              type="color"
              className="w-24 cursor-pointer p-1"
              value={color}
              onChange={({ target }) => props.onChange({ meeting_background_solid: target.value })}
            />
          )}
        </Field>
      )}
    </>
  )
}
