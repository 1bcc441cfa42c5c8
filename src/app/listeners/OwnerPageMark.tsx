import { useLayoutEffect } from 'react'
import { useLocation } from 'react-router'
import { isOwnerPagePath, isRoomEntryPath } from '@protocol/addressBook'

/**
 * Updates the boot script's mark when the address changes. On a marked page, which belongs to a
 * host, loaders don't show the product's colors.
 */
export function OwnerPageMark() {
  const { pathname } = useLocation()
  const isMarked = isRoomEntryPath(pathname) || isOwnerPagePath(pathname)
  useLayoutEffect(() => {
    document.documentElement.toggleAttribute('data-boot-owner-page', isMarked)
  }, [isMarked])
  return null
}
