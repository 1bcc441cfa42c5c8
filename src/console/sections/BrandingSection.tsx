/*
 * Joins the brand kit records and their operations to the library view, translating the user's
 * rights into the handlers it receives.
 */
import { BrandKitLibrary } from '@/dashboard/brand-kits/library/BrandKitLibrary'
import { listStateOf } from '@/dashboard/rooms/roomsScreen'
import { useWorkspace } from '../access/WorkspaceProvider'
import { brandKitOperations, useBrandKitRecords } from '../data/library'

/** The brand kit library, with what the user may do in it. */
export default function BrandingSection() {
  const workspace = useWorkspace()
  const { hasPermission, isOwner } = workspace.access
  // Creating and deleting are passed on only with their own permission, otherwise as undefined.
  // The global default goes through `update` with that one field, and depends on ownership rather
  // than the edit permission.
  const { create, update, remove } = brandKitOperations(workspace)
  const kits = useBrandKitRecords()
  return (
    <BrandKitLibrary
      brandKits={kits.data}
      state={listStateOf(kits)}
      onRetry={() => void kits.refetch()}
      canEdit={hasPermission('brand_kits', 'edit')}
      onCreate={hasPermission('brand_kits', 'create') ? create : undefined}
      onDelete={hasPermission('brand_kits', 'delete') ? remove : undefined}
      onSetGlobalDefault={isOwner ? (id, is_global_default) => update(id, { is_global_default }) : undefined}
    />
  )
}
