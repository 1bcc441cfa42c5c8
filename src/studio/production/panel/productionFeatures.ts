import { isBuildFeatureEnabled } from '@/lib/settings/features'
import type { StudioRole } from '../../state/StudioRole'

/** Scenes are stored in an account, so a guest who was made co-host has none. */
export const hasScenes = ({ canManage, isGuest }: StudioRole) =>
  canManage && !isGuest && isBuildFeatureEnabled('SCENES')
export const hasOverlays = () => isBuildFeatureEnabled('OVERLAYS')
export const hasSceneSounds = () => isBuildFeatureEnabled('AI_SOUND_GENERATION')

/** Whether the production panel has anything to show this person. */
export const hasProduction = (role: StudioRole) => hasScenes(role) || hasOverlays() || hasSceneSounds()
