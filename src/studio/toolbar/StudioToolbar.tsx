import { Ellipsis } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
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
  desk: '@container justify-center-safe gap-1.5 overflow-x-auto px-3 pt-3 pb-2.5 [scrollbar-width:none]',
  upright: 'justify-evenly px-1 pt-1.5 pb-[max(0.5rem,env(safe-area-inset-bottom))]',
  sideways: 'flex-col items-center justify-evenly overflow-y-auto pr-2 pl-0.5 *:min-w-0',
} as const

/** What a person does for themselves, within reach of the thumb. */
export function StudioToolbar() {
  const t = useTranslation()
  const { panels } = useStudio()
  const layout = useStudioLayoutKind()
  return (
    <div
      role="group"
      aria-label={t('Meeting controls')}
      className={cn('flex min-w-0 [grid-area:toolbar]', ARRANGEMENTS[layout])}
    >
      <ControlPlace value={{ place: 'toolbar', hidesCaptions: layout === 'sideways' }}>
        <PlaceParts of={layout === 'desk' ? TOOLBAR : PHONE_CONTROLS} />
        {layout === 'desk' ? (
          <span aria-hidden className="mx-2 mt-2 h-7 w-px shrink-0 bg-border" />
        ) : (
          <>
            <PanelsControl />
            <StudioControl
              icon={Ellipsis}
              caption={t('More')}
              aria-haspopup="dialog"
              onClick={() => panels.openDialog('more')}
            />
          </>
        )}
        <LeaveControl />
      </ControlPlace>
    </div>
  )
}
