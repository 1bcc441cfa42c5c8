/*
 * Renders an editable list of stream destinations, one card each, with a button that appends
 * another. The list itself stays with the caller: a card hands its changed destination up, the
 * list puts it into a copy of the array, and the new array comes back down through the props.
 * Cards keep no state of their own except whether the key is readable. Nothing is sent to the
 * server here; a typed key stays in the form's values until the caller saves them.
 */
import { Eye, EyeOff, Plus, X } from 'lucide-react'
import { useState } from 'react'
import { STREAM_KEY_FIELD_ATTRIBUTES } from '@/components/fields/streamKeyFieldAttributes'
import { StreamKeyInput } from '@/components/fields/StreamKeyInput'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { Chip } from '../fields/sections'
import {
  destinationAt,
  maskStreamKey,
  STREAM_SERVICES,
  type StreamDestination,
  type DestinationPlatform,
} from './streamDestinations'

/**
 * The starting point of an added card. It has no destinationId, so saveStreamDestination refuses
 * it until a key is typed. Sharing one constant between several cards works because edits spread
 * it into a new object instead of changing it.
 */
const NEW_STREAM_DESTINATION: StreamDestination = {
  ...destinationAt('youtube'),
  stream_key: '',
  stream_key_masked: '',
}

interface CardProps {
  /**
   * Controlled by the parent: the card calls onChange with a complete destination, not with a
   * patch.
   */
  dest: StreamDestination
  platforms: readonly DestinationPlatform[]
  onChange: (dest: StreamDestination) => void
  onRemove: () => void
}

function StreamDestinationCard({ dest, platforms, onChange, onRemove }: CardProps) {
  const t = useTranslation()
  // Local to the card, so a key starts out hidden whenever a card mounts.
  const [isRevealed, setIsRevealed] = useState(false)
  // True only if the chosen platform is among those offered and its entry in STREAM_SERVICES has
  // an address. YouTube and Facebook take theirs from the build settings, so without that setting
  // the RTMP URL field appears for them too.
  const hasFixedAddress = platforms.some(
    (platform) => platform === dest.platform && STREAM_SERVICES[platform].address,
  )
  // Shown only for a destination that has an id while the key field is empty. Typing and then
  // clearing a key also empties stream_key_masked, because maskStreamKey returns an empty key as
  // it is; the note then falls back to the wording without a mask.
  const keptKeyNote = dest.stream_key_masked
    ? t('Saved key on file ({key}) (leave blank to keep)', { key: dest.stream_key_masked })
    : t('Saved key on file (leave blank to keep)')
  // A click on a chip replaces platform, label and rtmp_url together, so an address typed by hand
  // is overwritten. The typed key, its mask and the destinationId are kept.
  return (
    <li className="flex flex-col gap-4 rounded-xl border p-4 motion-safe:animate-rise">
      <div className="flex items-start gap-2">
        <div className="flex flex-1 flex-wrap gap-1.5">
          {platforms.map((platform) => (
            <Chip
              key={platform}
              isChosen={platform === dest.platform}
              onClick={() => onChange({ ...dest, ...destinationAt(platform) })}
            >
              {t(STREAM_SERVICES[platform].label)}
            </Chip>
          ))}
        </div>
        <Button
          type="button"
          variant="ghost"
          size="icon"
          aria-label={t('Remove {value}', { value: t(dest.label) })}
          onClick={onRemove}
        >
          <X aria-hidden />
        </Button>
      </div>
      {!hasFixedAddress && (
        <TextField
          {...STREAM_KEY_FIELD_ATTRIBUTES}
          label={t('RTMP URL')}
          placeholder="rtmp://live.example.com/app"
          value={dest.rtmp_url}
          onChange={(rtmp_url) => onChange({ ...dest, rtmp_url })}
        />
      )}
      <Field label={t('Stream Key')} help={dest.destinationId && !dest.stream_key && keptKeyNote}>
        {(field) => (
          <div className="grid grid-cols-[1fr_auto] gap-2">
            <StreamKeyInput
              {...field}
              revealed={isRevealed}
              placeholder={
                dest.destinationId
                  ? t('Saved key in use (enter a new key to replace it)')
                  : t('Paste your stream key here')
              }
              value={dest.stream_key}
              onChange={({ target }) =>
                onChange({
                  ...dest,
                  stream_key: target.value,
                  stream_key_masked: maskStreamKey(target.value),
                })
              }
            />
            <Button
              type="button"
              variant="outline"
              size="icon"
              aria-label={t('Show stream key')}
              aria-pressed={isRevealed}
              onClick={() => setIsRevealed(!isRevealed)}
            >
              {isRevealed ? <EyeOff aria-hidden /> : <Eye aria-hidden />}
            </Button>
          </div>
        )}
      </Field>
    </li>
  )
}

export interface StreamDestinationListProps {
  destinations: readonly StreamDestination[]
  platforms: readonly DestinationPlatform[]
  /**
   * Gets the whole new list each time; the array passed in is never changed in place.
   */
  onChange: (destinations: readonly StreamDestination[]) => void
}

/** Edits the places to which a stream is sent. */
export function StreamDestinationList({ destinations, platforms, onChange }: StreamDestinationListProps) {
  const t = useTranslation()
  // The length in a card's key makes every card remount when one is added or removed: going from
  // three to two turns "1 of 3" into "1 of 2", and all keys are hidden again. Typing in a card
  // leaves the length alone, so the input keeps its focus.
  return (
    <div className="flex flex-col gap-3">
      {destinations.length > 0 && (
        <>
          <Alert severity="warning" role="note">
            {t(
              'Your stream key is sensitive. Never share it publicly. Halvo uses it only to broadcast your event.',
            )}
          </Alert>
          <ul className="flex flex-col gap-3">
            {destinations.map((dest, index) => (
              <StreamDestinationCard
                // A card that takes the place of a removed one must not take over its revealed key.
                key={`${index} of ${destinations.length}`}
                dest={dest}
                platforms={platforms}
                onChange={(changed) => onChange(destinations.with(index, changed))}
                onRemove={() => onChange(destinations.toSpliced(index, 1))}
              />
            ))}
          </ul>
        </>
      )}
      <Button
        type="button"
        variant="outline"
        className="self-start"
        onClick={() => onChange([...destinations, NEW_STREAM_DESTINATION])}
      >
        <Plus aria-hidden />
        {t('Add Stream Destination')}
      </Button>
    </div>
  )
}
