/*
 * Puts a button on the preview picture that opens a popover with the background picker and, where
 * the background object has touchUp, the touch-up control below a line. Apart from disabled, which
 * goes to the button, the props pass unchanged to the picker.
 */
import { Sparkles } from 'lucide-react'
import {
  RoomBackgroundPicker,
  type RoomBackgroundPickerProps,
} from '@/components/backgrounds/RoomBackgroundPicker'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { useTranslation } from '@/lib/language/translate'
import { useIsNarrowLayout } from '@/lib/look/mediaQueries'
import { TouchUpControl } from '@/realtime/local-media/effects/TouchUpControl'
import { TileButton } from './PreviewTile'

/** Opens backgrounds and touch-up beside the picture, so that each choice can be seen at once. */
export default function BackgroundButton({
  disabled,
  ...picker
}: RoomBackgroundPickerProps & { disabled: boolean }) {
  const t = useTranslation()
  const isNarrow = useIsNarrowLayout()
  const { supported, unavailable, touchUp } = picker.background
  // With unavailable set the button still shows although supported is false; it goes away only
  // when neither is set.
  if (!supported && !unavailable) return null
  // On a narrow layout the popover opens below the button, otherwise to its right, with its
  // alignment shifted by 72 pixels.
  return (
    <Popover>
      <PopoverTrigger asChild>
        <TileButton
          label={t('Background and touch-up')}
          disabled={disabled}
          className="absolute right-4 bottom-4"
        >
          <Sparkles />
        </TileButton>
      </PopoverTrigger>
      <PopoverContent
        aria-label={t('Background and touch-up')}
        side={isNarrow ? 'bottom' : 'right'}
        align="end"
        sideOffset={32}
        alignOffset={isNarrow ? 0 : -72}
        className="flex w-104 flex-col gap-4"
      >
        <RoomBackgroundPicker {...picker} />
        {touchUp && <hr />}
        {touchUp && <TouchUpControl />}
      </PopoverContent>
    </Popover>
  )
}
