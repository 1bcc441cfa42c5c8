import { useTranslation } from '@/lib/language/translate'

/** Stands where somebody will be shown who has not come yet. */
export function FreePlace() {
  const t = useTranslation()
  return (
    <p className="grid size-full place-items-center rounded-xl bg-stage-tile p-4 text-center text-sm text-white/60">
      {t('Waiting for participants…')}
    </p>
  )
}
