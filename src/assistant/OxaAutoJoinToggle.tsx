/*
 * Reads the room's stored choice and shows it as a switch that writes each change straight to the
 * server. A successful save also puts the new value into the query cache, from which the switch is
 * drawn again. Without the assistant, a room id or a first answer, nothing is shown.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useAction } from '@/components/actions/useAction'
import { Switch } from '@/components/ui/Switch'
import { text, useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { getOxaAutoJoin, setOxaAutoJoin } from './chat/oxaApi'
import { useOxaStatus } from './chat/useOxaStatus'
import { OxaOrb } from './face/OxaOrb'

/** Lets the assistant join a saved room by herself. It saves at once, apart from the form around it. */
export function OxaAutoJoinToggle({ roomId }: { roomId: string }) {
  const t = useTranslation()
  const cache = useQueryClient()
  const applies = useOxaStatus().enabled && roomId !== ''
  const queryKey = ['oxa-auto-join', roomId]
  const stored = useQuery({
    queryKey,
    queryFn: () => getOxaAutoJoin(roomId),
    enabled: applies,
    retry: false,
    gcTime: 0,
  })
  const save = useAction(async (enabled: boolean) => {
    await setOxaAutoJoin(roomId, enabled).catch((cause: unknown) => {
      throw new Error(text('Couldn’t save that. Try again.'), { cause })
    })
    // Reached only after the server has accepted. The object must have the shape that
    // `getOxaAutoJoin` yields, since `enabled` is read from either.
    cache.setQueryData(queryKey, { enabled })
    toast(enabled ? t('Oxa will join this room’s meetings on her own') : t('Oxa will join only when invited'))
  })
  // `isLoadingError` means that the first read failed. A later failed read keeps the switch, as
  // there is still a value to show.
  if (!applies || stored.isLoadingError) return null

  // While a save runs, its argument is shown, so the switch moves at once. Otherwise the list is
  // empty and the default takes the stored value, which is off until it has loaded.
  const [isOn = stored.data?.enabled === true] = save.busyWith ?? []
  return (
    <div className="flex items-center gap-3 rounded-xl border border-highlight/25 bg-highlight/5 p-3">
      <OxaOrb still={!isOn} />
      <span className="min-w-0 flex-1">
        <span className="block text-sm font-medium">{t('Invite Oxa automatically')}</span>
        <span className="block text-xs text-muted-foreground">
          {t(
            'Oxa joins every meeting in this room on her own, takes notes, and emails the recap to the room’s owner.',
          )}
        </span>
      </span>
      <Switch
        aria-label={t('Invite Oxa automatically')}
        checked={isOn}
        disabled={stored.isPending || save.isBusy}
        onCheckedChange={(enabled) => void save.run(enabled)}
      />
    </div>
  )
}
