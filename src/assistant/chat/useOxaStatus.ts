import { useAuth } from '@/lib/session/AuthProvider'

/** Whether the signed-in account has the assistant and her recaps. `known` tells "off" from "not loaded yet". */
export function useOxaStatus() {
  const { user } = useAuth()
  const enabled = user?.oxa === true
  return { enabled, allowed: enabled, recaps: user?.oxaRecaps === true, known: Boolean(user) }
}
