/*
 * Lays out the top bar: brand, title with session type and clock, status marks, controls and, on a
 * desk layout, the person's chip. Live room values are preferred where they exist, and the entry
 * fills in until then. The layout kind decides which controls appear, and a crowded row loses its
 * captions.
 */
import { permissionRoleLabel } from '@protocol/roles'
import { AppLogo } from '@/components/branding/AppLogo'
import { ProfilePhoto } from '@/components/ui/ProfilePhoto'
import { initialsOf } from '@/lib/initials'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { customButtonOfRoom } from '@/lib/studio/customButtonStyle'
import { ControlPlace } from '../controls/StudioControl'
import { useStudioLayoutKind } from '../page/studioLayout'
import { PlaceParts } from '../places/PlaceParts'
import { TOP_BAR_CONTROLS, TOP_BAR_STATUS } from '../places/topBar'
import { useStudio, useStudioRole } from '../state/useStudio'
import { MeetingClock } from './MeetingClock'
import { RoomCustomButtonLink } from './RoomCustomButtonLink'
import { SessionTitle } from './SessionTitle'
import { sessionTypeCaption } from './topBarWords'
import { useCrowdedBar } from './useCrowdedBar'

/**
 * The controls left out here are offered in `MoreSheet`, which filters the same list the other way
 * round.
 */
const PHONE_CONTROLS = TOP_BAR_CONTROLS.filter(({ staysOnPhone }) => staysOnPhone)

/**
 * A custom brand without a logo shows nothing, so the product's logo never stands in for the
 * owner's.
 */
function BrandMark() {
  const { hasCustomLogo, isCustom, logoUrl, name } = useStudio().entry.get().ownerBrand
  if (!isCustom) return <AppLogo size={32} />
  return hasCustomLogo ? (
    <img src={logoUrl} alt={name} className="size-8 shrink-0 rounded-lg object-contain" />
  ) : null
}

function useRoleCaption(): string {
  const t = useTranslation()
  const { role, isOwner } = useStudioRole()
  // A person may host a colleague's room without owning it, and the owner may have made somebody
  // else host.
  if (isOwner) return t(permissionRoleLabel('owner'))
  // Reached just by those who aren't the owner, so the role 'owner' here means somebody who hosts:
  // with `isOwner` false, the caption is 'Host'.
  if (role === 'owner') return t('Host')
  if (role === 'admin') return t('Co-host')
  return t(role === 'attendee' ? text('Participant') : permissionRoleLabel(role))
}

function UserChip() {
  const t = useTranslation()
  const { entry, room } = useStudio()
  const { name: enteredAs, mediaUid } = entry.get()
  // Participants are keyed by media uid. Before the first snapshot, or while this person isn't in
  // it, `own` is undefined and the name comes from the entry.
  const own = useLive(room, ({ snapshot }) => snapshot?.participants[mediaUid])
  // `||` also skips an empty display name, so the chip and its initials have some text to show.
  const name = own?.displayName || enteredAs || t('Guest')
  return (
    <div className="flex shrink-0 items-center gap-2.5">
      <div className="hidden max-w-40 text-right lg:block">
        <p className="truncate text-sm font-medium">{name}</p>
        <p className="text-xs text-muted-foreground">{useRoleCaption()}</p>
      </div>
      <ProfilePhoto src={own?.avatar} fallback={initialsOf(name)} className="size-8" />
    </div>
  )
}

/**
 * Shows the session's title and this person's role, with the controls that concern the whole room.
 */
export function StudioTopBar() {
  const t = useTranslation()
  const { room, entry } = useStudio()
  const { shownType } = useStudioRole()
  const isDesk = useStudioLayoutKind() === 'desk'
  // `ref` goes on the row that scrolls sideways, and `isCrowded` hides the captions of its
  // controls. Off the desk layout they are hidden anyway.
  const { ref, isCrowded } = useCrowdedBar()
  // The live value wins, so a change during the session shows at once. Just null or undefined
  // falls back to the room record from the entry.
  const customButton =
    useLive(room, ({ roomCustomButton }) => roomCustomButton) ?? customButtonOfRoom(entry.get().room.record)
  // The title block has a shrink factor of 20 against the usual 1, so it gives way long before the
  // controls do, but not below 5rem. The status slot's automatic right margin pushes what follows
  // to the far end.
  return (
    <header className="flex min-w-0 items-center gap-3 border-b bg-sidebar pt-(--studio-top-inset) pr-2 pl-3 [grid-area:top] md:px-4">
      <BrandMark />
      <div className="min-w-20 shrink-[20]">
        <SessionTitle />
        <p className="flex gap-1.5 text-xs whitespace-nowrap text-muted-foreground">
          {t(sessionTypeCaption(shownType))}
          <span aria-hidden>·</span>
          <MeetingClock />
        </p>
      </div>
      <div data-studio-status-slot className="mr-auto flex shrink-0 items-center gap-2">
        <PlaceParts of={TOP_BAR_STATUS} />
      </div>
      <div ref={ref} className="flex min-w-0 self-stretch overflow-x-auto [scrollbar-width:none]">
        <div className="flex w-max items-center gap-1 px-1 md:gap-2">
          <RoomCustomButtonLink button={customButton} inActionLane />
          <ControlPlace value={{ place: 'top-bar', hidesCaptions: isCrowded || !isDesk }}>
            <PlaceParts of={isDesk ? TOP_BAR_CONTROLS : PHONE_CONTROLS} />
          </ControlPlace>
        </div>
      </div>
      {isDesk && <UserChip />}
    </header>
  )
}
