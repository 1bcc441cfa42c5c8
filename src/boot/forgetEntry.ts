import {
  listStorageKeys,
  readStorageItem,
  removeStorageItem,
  STORAGE_KEYS,
  writeStorageItem,
} from '@/lib/platform/storage'
import { getTokenUserId } from '@/lib/session/tokenStore'
import { readFragment } from './linkSecrets'

const readVisitInvite = () => readFragment().get('visitInvite')
const firstInvite = readVisitInvite()

/** Whether another site led here, or the person typed the address. */
function isLedFromOutside(): boolean {
  // A site on stage that leads here shares the session storage with the room around it.
  if (window.parent !== window) return false
  const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  // A patient may have left a visit by "Back". The next one, at the same tablet, presses "Forward".
  if (load?.type === 'back_forward' && firstInvite) return true
  const wasAsleep = (document as { wasDiscarded?: boolean }).wasDiscarded === true
  return load?.type === 'navigate' && !wasAsleep && !document.referrer.startsWith(`${location.origin}/`)
}

function forgetEntry(): void {
  const { prejoinComplete, prejoinCompletion, rejoinPrefix } = STORAGE_KEYS
  for (const key of [prejoinComplete, prejoinCompletion, ...listStorageKeys('sessionStorage', rejoinPrefix)])
    removeStorageItem('sessionStorage', key)
}

/**
 * A site that is opened from a room gets a copy of the session storage of the room's tab. If that
 * site leads back here, nobody may be on air without having pressed Join. Also, a clinic's next
 * patient may use the same tab as the one before.
 */
if (isLedFromOutside()) forgetEntry()

/** What belongs to the sign-in itself, or to the device. */
const KEPT_PREFIXES = ['halvo.session.', STORAGE_KEYS.followedLaunchLinks, STORAGE_KEYS.whiteLabelPrefix]

/**
 * Colleagues may share a computer. Whoever comes after somebody who has signed out, or signs in in their
 * place, begins with an empty tab. Otherwise they would be on air in that one's last room, under their name.
 */
function forgetFormerUser(): void {
  const { lastUser } = STORAGE_KEYS
  const userId = getTokenUserId()
  const former = readStorageItem('sessionStorage', lastUser)
  const hasSignedOut = former === ''
  if (hasSignedOut || (former && userId && former !== userId))
    for (const key of listStorageKeys('sessionStorage', ''))
      if (!KEPT_PREFIXES.some((prefix) => key.startsWith(prefix))) removeStorageItem('sessionStorage', key)
  if (hasSignedOut) removeStorageItem('sessionStorage', lastUser)
  if (userId) writeStorageItem('sessionStorage', lastUser, userId)
}

forgetFormerUser()

/**
 * The links of two appointments may differ in their fragment alone. Opening the second one in the
 * same tab loads nothing by itself, and the next patient would find the visit of the one before.
 */
addEventListener('hashchange', () => {
  const invite = readVisitInvite()
  if (!invite || invite === firstInvite) return
  forgetEntry()
  location.reload()
})
