/*
 * Sets which cards the profile screen offers, in what order and for which users.
 */
import { type ComponentType, lazy } from 'react'
import type { User } from '@/lib/session/user'
import { TwoFactorSettingsCard } from '../two-factor/TwoFactorSettingsCard'
import { DefaultRoomCard } from './DefaultRoomCard'
import { IdentityCard } from './IdentityCard'
import { PasswordCard } from './PasswordCard'

/**
 * React's lazy expects a module with a default export, so the named export is wrapped as one.
 */
const SavedSignaturesSection = lazy(async () => ({
  default: (await import('@/contracts/saved-signatures/SavedSignaturesSection')).SavedSignaturesSection,
}))

interface ProfileCard {
  id: string
  isShown?: (user: User) => boolean
  /** May be lazy. */
  Card: ComponentType<{ user: User }>
}

/** The cards of the profile screen, from the top. */
export const PROFILE_CARDS: readonly ProfileCard[] = [
  { id: 'identity', Card: IdentityCard },
  { id: 'password', Card: PasswordCard },
  { id: 'two-factor', Card: TwoFactorSettingsCard },
  {
    id: 'signatures',
    // Needs an explicit true; a user record without the flag does not get the card.
    isShown: (user) => user.contractSignaturesEnabled === true,
    Card: SavedSignaturesSection,
  },
  { id: 'default-room', Card: DefaultRoomCard },
]
