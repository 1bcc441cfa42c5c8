import type { PermissionRole } from '../roles'
import type { HostControls } from './records'

/** Whether somebody of a role brings people on and off the stage, and decides on the spotlights. */
export const mayManageStage = (
  role: PermissionRole,
  { cohostStageOff }: Pick<HostControls, 'cohostStageOff'>,
) => role === 'owner' || (role === 'admin' && !cohostStageOff)
