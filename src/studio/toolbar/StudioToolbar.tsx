import { Ellipsis, VolumeX } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { ControlPlace, StudioControl } from '../controls/StudioControl'
import { useStudioLayoutKind } from '../page/studioLayout'
import { PlaceParts } from '../places/PlaceParts'
import { TOOLBAR } from '../places/toolbar'
import { PanelsControl } from '../side-panel/PanelsControl'
import { useStudio } from '../state/useStudio'
import { LeaveControl } from './LeaveControl'

const PHONE_CONTROLS = TOOLBAR.filter(({ staysOnPhone }) => staysOnPhone)

const ARRANGEMENTS = {
  desk: '@container justify-center gap-1.5 px-3 pt-3 pb-2.5',
  upright: 'justify-evenly px-1 pt-1.5 pb-[max(0.5rem,env(safe-area-inset-bottom))]',
  sideways: 'flex-col items-center justify-evenly overflow-y-auto pr-2 pl-0.5 *:min-w-0',
} as const

/**
 * The controls may wrap to a second row between wide panels, because people don't find controls
 * that they have to scroll to.
 */
const WRAPPING_CONTROLS =
  'studio-controls flex min-w-0 flex-wrap justify-center gap-x-1.5 gap-y-2 @max-3xl:gap-x-1'

/**
 * Opens the sheet with the controls that a phone's bar has no room for. Its icon shows if the sound
 * was switched off there.
 */
function MoreControl() {
  const t = useTranslation()
  const { panels, stageInputs } = useStudio()
  const isSoundOff = useLive(stageInputs, ({ speakerMuted }) => speakerMuted === true)
  return (
    <StudioControl
      icon={Ellipsis}
      caption={t('More')}
      label={isSoundOff ? `${t('More')} · ${t('Sound off')}` : undefined}
      tone={isSoundOff ? 'off' : 'plain'}
      adornment={
        isSoundOff && (
          <VolumeX
            aria-hidden
            className="absolute -top-1 -right-1 size-5 rounded-full bg-destructive p-0.75 text-destructive-foreground"
          />
        )
      }
      aria-haspopup="dialog"
      onClick={() => panels.openDialog('more')}
    />
  )
}

/** What a person does for themselves, within reach of the thumb. */
export function StudioToolbar() {
  const t = useTranslation()
  const layout = useStudioLayoutKind()
  return (
    <div
      role="group"
      aria-label={t('Meeting controls')}
      className={cn('studio-toolbar flex min-w-0 [grid-area:toolbar]', ARRANGEMENTS[layout])}
    >
      <ControlPlace value={{ place: 'toolbar', hidesCaptions: layout === 'sideways' }}>
        {layout === 'desk' ? (
          <>
            <div className={WRAPPING_CONTROLS}>
              <PlaceParts of={TOOLBAR} />
            </div>
            <span
              aria-hidden
              className="studio-divider mx-2 mt-2 h-7 w-px shrink-0 bg-border @max-3xl:mx-1"
            />
          </>
        ) : (
          <>
            <PlaceParts of={PHONE_CONTROLS} />
            <PanelsControl />
            <MoreControl />
          </>
        )}
        <LeaveControl />
      </ControlPlace>
    </div>
  )
}
