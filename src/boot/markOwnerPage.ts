import { isOwnerPagePath, isRoomEntryPath } from '@protocol/addressBook'

// Rooms and event pages belong to their host: our own name and colors must not flash before the host's are known.
const isRoomEntry = isRoomEntryPath(location.pathname)
if (isRoomEntry) document.title = 'Loading…'
if (isRoomEntry || isOwnerPagePath(location.pathname)) {
  document.documentElement.setAttribute('data-boot-owner-page', '')
}
