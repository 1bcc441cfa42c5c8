import { isOwnerPagePath, isRoomEntryPath } from '@protocol/addressBook'
import { useLayoutEffect } from 'react'
import { useLocation } from 'react-router'

/** Keeps the mark of the boot script true while the page moves on: loaders stay neutral where a host's brand rules. */
export function OwnerPageMark() {
  const { pathname } = useLocation()
  const isMarked = isRoomEntryPath(pathname) || isOwnerPagePath(pathname)
  useLayoutEffect(() => {
    document.documentElement.toggleAttribute('data-boot-owner-page', isMarked)
  }, [isMarked])
  return null
}
