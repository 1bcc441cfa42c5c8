import { useTranslation } from '@/lib/language/translate'

interface SwatchProps {
  /** The color's name, in English. */
  label: string
  fill: string
  isChosen: boolean
  onChoose: () => void
}

/** One color of a pen or the laser. */
export function Swatch({ label, fill, isChosen, onChoose }: SwatchProps) {
  const t = useTranslation()
  return (
    <button
      type="button"
      title={t(label)}
      aria-label={t('Color: {color}', { color: t(label) })}
      aria-pressed={isChosen}
      className="group focus-ring grid size-11 shrink-0 place-items-center rounded-xl"
      onClick={onChoose}
    >
      <span
        className="size-5 rounded-full border border-black/20 ring-foreground ring-offset-popover group-aria-pressed:size-6 group-aria-pressed:ring-2 group-aria-pressed:ring-offset-2 motion-safe:transition motion-safe:group-hover:scale-110"
        style={{ background: fill }}
      />
    </button>
  )
}
