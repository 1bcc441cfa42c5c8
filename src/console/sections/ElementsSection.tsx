/*
 * Passes the elements tab the one fact it needs from the console's access: whether the user owns
 * the workspace.
 */
import { ElementsTab } from '@/elements/console/ElementsTab'
import { useConsoleAccess } from '../access/WorkspaceProvider'

/** The workspace's element library. */
export default function ElementsSection() {
  return <ElementsTab isOwner={useConsoleAccess().isOwner} />
}
