import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { ImageField } from '@/dashboard/schedule/fields/ImageField'
import { useTranslation } from '@/lib/language/translate'
import { BLANK_SETTINGS, type RoomFormSettings } from './roomForm'

interface RoomBackgroundFieldsProps {
  settings: RoomFormSettings
  onChange: (changes: Partial<RoomFormSettings>) => void
}

/** The background that a room offers: a picture, or without one a colour. */
export function RoomBackgroundFields({ settings, onChange }: RoomBackgroundFieldsProps) {
  const t = useTranslation()
  const image = settings.meeting_background_type === 'solid' ? '' : settings.meeting_background_image
  return (
    <div className="flex flex-wrap justify-between gap-4">
      <ImageField
        kind="background"
        label={t('Background image')}
        value={image}
        onChange={(url) =>
          onChange({ meeting_background_image: url, meeting_background_type: url ? 'image' : 'solid' })
        }
      />
      {!image && (
        <Field label={t('Room color')}>
          {(field) => (
            <Input
              {...field}
              type="color"
              className="h-13.5 w-24 cursor-pointer p-1"
              value={settings.meeting_background_solid || BLANK_SETTINGS.meeting_background_solid}
              onChange={({ target }) => onChange({ meeting_background_solid: target.value })}
            />
          )}
        </Field>
      )}
    </div>
  )
}
