/*
 * Form sections for a live stream's options, one for its destinations and one for its watch page.
 * Both are controlled: they read from `values` and pass only the changed fields to `set`, which
 * has to merge them with the rest. Saved destinations are chosen by id, while newly typed ones
 * travel separately in `entered` until they are saved.
 */
import { type AnyRecord, idText, textOf } from '@protocol/fields'
import { useTranslation } from '@/lib/language/translate'
import { ImageField } from '../fields/ImageField'
import { OptionalChoiceField } from '../fields/inputs'
import { SettingToggleRow } from '../fields/sections'
import type { FieldsProps } from '../form/useFormDraft'
import { StreamDestinationList } from './StreamDestinationList'
import { STREAM_SERVICES, type DestinationPlatform } from './streamDestinations'
import type { StreamingSettings } from './streamingSettings'

/**
 * Object.keys keeps the order of STREAM_SERVICES, which is thus the order of the chips, and is
 * typed as string[], hence the cast.
 */
const ALL_PLATFORMS = Object.keys(STREAM_SERVICES) as DestinationPlatform[]

/** Where a live stream is sent: saved destinations to switch on, and new ones. */
export function DestinationFields({
  values,
  set,
  saved,
}: FieldsProps<StreamingSettings> & { saved: readonly AnyRecord[] }) {
  const t = useTranslation()
  // May still hold ids that are no longer in `saved`; these have no row to switch off.
  const selected = values.selected_destination_ids
  // Those that were deleted since are dropped with the first change.
  const isListed = (chosen: string) => saved.some(({ id }) => idText(id) === chosen)
  // Takes the id out before adding it, so switching on twice can't list it twice. With a and b
  // selected and only b and c saved, switching on c gives b and c.
  function toggle(id: string, isOn: boolean) {
    const others = selected.filter((other) => other !== id && isListed(other))
    set({ selected_destination_ids: isOn ? [...others, id] : others })
  }
  // A change in the list below touches `entered` alone and leaves the selected ids as they are.
  return (
    <>
      {saved.map(({ id, label, rtmpUrl }) => (
        <SettingToggleRow
          key={idText(id)}
          label={t(textOf(label))}
          hint={textOf(rtmpUrl)}
          checked={selected.includes(idText(id))}
          onChange={(isOn) => toggle(idText(id), isOn)}
        />
      ))}
      <StreamDestinationList
        destinations={values.entered}
        platforms={ALL_PLATFORMS}
        onChange={(entered) => set({ entered })}
      />
    </>
  )
}

/** The page on which people watch a live stream. */
export function WatchPageFields({ values, set }: FieldsProps<StreamingSettings>) {
  const t = useTranslation()
  // The help text appears only while the visibility is private, the one choice that changes how
  // people get in.
  return (
    <>
      <OptionalChoiceField
        label={t('Visibility')}
        help={values.privacy === 'private' && t('People register first, and you approve who may watch.')}
        value={values.privacy}
        choices={[
          ['public', t('Public')],
          ['unlisted', t('Unlisted')],
          ['private', t('Private')],
        ]}
        onChange={(privacy) => set({ privacy })}
      />
      <ImageField
        kind="thumbnail"
        label={t('Thumbnail')}
        value={values.thumbnail_url}
        onChange={(thumbnail_url) => set({ thumbnail_url })}
      />
      <SettingToggleRow
        label={t('Chat')}
        checked={values.enable_chat}
        onChange={(enable_chat) => set({ enable_chat })}
      />
      <SettingToggleRow
        label={t('Reactions')}
        checked={values.enable_reactions}
        onChange={(enable_reactions) => set({ enable_reactions })}
      />
    </>
  )
}
