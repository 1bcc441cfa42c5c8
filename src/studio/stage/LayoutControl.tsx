import type { StageLayoutId } from '@protocol/room/records'
import { LayoutGrid } from 'lucide-react'
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { translate, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { showToast } from '@/lib/toasts/toast'
import { isStageLayoutId } from '@/realtime/room/records/stage/sharedStageLayout'
import { OWN_VIEW_LAYOUTS, SHARE_VIEW_LAYOUTS } from '@/realtime/settings/viewLayouts'
import { StudioControl } from '../controls/StudioControl'
import type { Studio } from '../state/Studio'
import { useStudio, useStudioRole } from '../state/useStudio'
import { ownViewOf, peopleLayout, shownLayout } from './shownLayout'
import { useLayoutFacts } from './useLayoutFacts'

async function shareLayout(studio: Studio, layoutId: StageLayoutId | null): Promise<boolean> {
  const { ok, error, superseded } = await studio.room.get().emitStageLayout(layoutId)
  if (!ok && !superseded)
    showToast({
      title: translate('Could not change the layout for everyone'),
      description: error,
      variant: 'destructive',
    })
  return ok
}

/** Picks a layout for this person, and for everybody where the room follows its hosts' choice; false when it refuses. */
export async function selectLayout(studio: Studio, layoutId: StageLayoutId): Promise<boolean> {
  const { stageLayout } = studio.room.get()
  const { controlsStage, isWebinarLike } = studio.role.get()
  ownViewOf(studio).patch({ choice: { layoutId, overVersion: stageLayout.version } })
  return controlsStage && (isWebinarLike || stageLayout.layoutId) ? shareLayout(studio, layoutId) : true
}

function LayoutChoices() {
  const t = useTranslation()
  const studio = useStudio()
  const { controlsStage, isWebinarLike } = useStudioRole()
  const facts = useLayoutFacts()
  const shown = shownLayout(facts)
  const forPeople = peopleLayout(facts)
  if (facts.isShareActive)
    return SHARE_VIEW_LAYOUTS.map(({ id, name }) => (
      <DropdownMenuCheckboxItem
        key={id}
        checked={id === shown}
        onSelect={() => ownViewOf(studio).patch({ shareLayout: id })}
      >
        {t(name)}
      </DropdownMenuCheckboxItem>
    ))
  return (
    <>
      {OWN_VIEW_LAYOUTS.map(({ id, name }) => (
        <DropdownMenuCheckboxItem
          key={id}
          checked={id === shown}
          disabled={facts.hasScene}
          onSelect={() => void selectLayout(studio, id)}
        >
          {t(name)}
        </DropdownMenuCheckboxItem>
      ))}
      {controlsStage && !isWebinarLike && (
        <>
          <DropdownMenuSeparator />
          <DropdownMenuCheckboxItem
            checked={facts.shared.layoutId !== null}
            onCheckedChange={(isOn) =>
              void shareLayout(studio, isOn && isStageLayoutId(forPeople) ? forPeople : null)
            }
          >
            {t('Show my layout to everyone')}
          </DropdownMenuCheckboxItem>
        </>
      )}
    </>
  )
}

/** The toolbar's menu of layouts and of who is shown. */
export function LayoutControl() {
  const t = useTranslation()
  const view = ownViewOf(useStudio())
  const { hideSelfView, hideNoVideoParticipants } = useLive(view)
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <StudioControl icon={LayoutGrid} caption={t('Layout')} />
      </DropdownMenuTrigger>
      <DropdownMenuContent side="top" sideOffset={8} className="min-w-60">
        <DropdownMenuLabel inset>{t('Layout')}</DropdownMenuLabel>
        <LayoutChoices />
        <DropdownMenuSeparator />
        <DropdownMenuCheckboxItem
          checked={hideSelfView}
          onCheckedChange={(isOn) => view.patch({ hideSelfView: isOn })}
        >
          {t('Hide self view')}
        </DropdownMenuCheckboxItem>
        <DropdownMenuCheckboxItem
          checked={hideNoVideoParticipants}
          onCheckedChange={(isOn) => view.patch({ hideNoVideoParticipants: isOn })}
        >
          {t('Hide people without video')}
        </DropdownMenuCheckboxItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
