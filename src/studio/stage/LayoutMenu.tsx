/*
 * Builds the menu for the person's own layout, the layout beside a shared screen, and who is
 * hidden from view. The check marks are computed from the layout facts and the view's live state,
 * and a choice goes through `selectLayout`, `selectShareLayout`, `shareLayout` or `view.patch`.
 * The menu keeps no state of its own, so a mark moves only when those sources change.
 */
import { use } from 'react'
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { isStageLayoutId } from '@/realtime/room/records/stage/sharedStageLayout'
import { OWN_VIEW_LAYOUTS, SHARE_VIEW_LAYOUTS } from '@/realtime/settings/viewLayouts'
import { usePhoneStage } from '@/stage/phoneStage'
import { getLayoutConfig } from '@/stage/rules/layouts/layoutConfigs'
import type { OpenedByPress } from '../controls/openedByPress'
import { ControlPlace } from '../controls/StudioControl'
import { useStudio, useStudioRole } from '../state/useStudio'
import { selectLayout, selectShareLayout, shareLayout } from './selectLayout'
import { ownViewOf, peopleLayout, shownLayout } from './shownLayout'
import { useLayoutFacts } from './useLayoutFacts'
import { useShownLayout } from './useShownLayout'

/** How a shared screen stands beside the people: chosen during a share, or ahead of one. */
function ShareLayoutChoices() {
  const t = useTranslation()
  const studio = useStudio()
  const facts = useLayoutFacts()
  const onStage = useShownLayout()
  // During a share the mark is on the layout now on stage. Before one, the same facts are read as
  // if a share were on, which marks the layout that would appear.
  const shown = facts.isShareActive ? onStage : shownLayout({ ...facts, isShareActive: true })
  return SHARE_VIEW_LAYOUTS.map(({ id, name, description }) => (
    <DropdownMenuCheckboxItem
      key={id}
      checked={id === shown}
      onSelect={() => void selectShareLayout(studio, id)}
    >
      {facts.isShareActive ? (
        <span>
          {t(name)}
          <span className="block text-xs text-muted-foreground">{t(description)}</span>
        </span>
      ) : (
        t(name)
      )}
    </DropdownMenuCheckboxItem>
  ))
}

function LayoutChoices() {
  const t = useTranslation()
  const studio = useStudio()
  const { controlsStage, isWebinarLike } = useStudioRole()
  const facts = useLayoutFacts()
  const { onUsed } = use(ControlPlace)
  const { isPhoneStage } = usePhoneStage()
  const hasFilmstrip = (id: string) => !!getLayoutConfig(id).sidebar
  // On a phone, layouts with a filmstrip look like the gallery, so they are left out. People who
  // control the stage still get them, because they choose for others.
  const isForOwnPhone = isPhoneStage && !controlsStage
  const layouts = OWN_VIEW_LAYOUTS.filter(({ id }) => !isForOwnPhone || !hasFilmstrip(id))
  const layout = shownLayout(facts)
  // The mark must fall on an item that is in the list. If a phone's layout has a filmstrip, its
  // item was filtered out above, so the gallery is marked instead.
  const shown = isForOwnPhone && hasFilmstrip(layout) ? 'gallery' : layout
  // This is what "Show my layout to everyone" sends. Switching it off sends `null`, and so does
  // switching it on when the layout isn't one that can be shared.
  const forPeople = peopleLayout(facts)
  // During a share these choices are the whole menu, and each then carries its description.
  // Otherwise they stand at the end with names alone.
  if (facts.isShareActive) return <ShareLayoutChoices />
  return (
    <>
      {layouts.map(({ id, name }) => (
        <DropdownMenuCheckboxItem
          key={id}
          checked={id === shown}
          disabled={facts.hasScene}
          onSelect={() => {
            // The choice isn't awaited, so `onUsed` runs at once, whether or not the layout has
            // been applied. Places that give no `onUsed` are fine.
            void selectLayout(studio, id)
            onUsed?.()
          }}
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
      <DropdownMenuSeparator />
      <DropdownMenuLabel inset>{t('Applies when someone shares their screen')}</DropdownMenuLabel>
      <ShareLayoutChoices />
    </>
  )
}

/** The menu of layouts and of who is shown. */
export default function LayoutMenu({ trigger, contentRef }: OpenedByPress) {
  const t = useTranslation()
  // The same object is read and patched. Each checkbox below patches its own key alone, so the
  // other setting isn't named in the change.
  const view = ownViewOf(useStudio())
  const { hideSelfView, hideNoVideoParticipants } = useLive(view)
  return (
    <DropdownMenu defaultOpen>
      <DropdownMenuTrigger asChild>{trigger}</DropdownMenuTrigger>
      <DropdownMenuContent ref={contentRef} side="top" sideOffset={8} className="min-w-60">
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
