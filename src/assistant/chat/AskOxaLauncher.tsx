/*
 * Offers two ways to the same drawer: a button, small or full, and a key listened for on the whole
 * window. Both call `openAskOxa`, and both exist only while the account has the assistant enabled.
 */
import { useEffect } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { OxaOrb } from '../face/OxaOrb'
import { openAskOxa } from './openAskOxa'
import { useOxaStatus } from './useOxaStatus'

/**
 * Places where a letter is typed or picks an entry; there the key must keep its own meaning.
 */
const KEEPS_ITS_KEYS =
  'input, textarea, select, [contenteditable]:not([contenteditable=false]), [role=combobox], [role=dialog], [role=alertdialog], [role=menu], [role=listbox]'

function openByKey(event: KeyboardEvent) {
  const { key, target, ctrlKey, metaKey, altKey, repeat, defaultPrevented } = event
  // Lower-casing lets the key work with Shift or Caps Lock. `repeat` keeps a held key from opening
  // the drawer again and again.
  if (key.toLowerCase() !== 'e' || ctrlKey || metaKey || altKey || repeat || defaultPrevented) return
  // `closest` also finds a parent, so a plain button inside a dialog counts as well.
  if (target instanceof Element && target.closest(KEEPS_ITS_KEYS)) return
  event.preventDefault()
  openAskOxa()
}

/** Opens the assistant's drawer, as does "E" while it is on the page. Nothing for an account without her. */
export function AskOxaLauncher({ compact = false }: { compact?: boolean }) {
  const label = useTranslation()('Ask Oxa')
  const { enabled } = useOxaStatus()
  useEffect(() => {
    if (!enabled) return undefined
    window.addEventListener('keydown', openByKey)
    return () => window.removeEventListener('keydown', openByKey)
  }, [enabled])
  if (!enabled) return null
  // The arrow function keeps the click event from reaching `openAskOxa` as an argument.
  const button = { 'aria-label': label, 'aria-haspopup': 'dialog', onClick: () => openAskOxa() } as const
  return compact ? (
    <Button {...button} variant="ghost" size="icon">
      <OxaOrb size={24} />
    </Button>
  ) : (
    <Button
      {...button}
      variant="outline"
      size="sm"
      title={`${label} (E)`}
      aria-keyshortcuts="E"
      className="rounded-full border-primary/40 pl-1.5"
    >
      <OxaOrb size={22} />
      {label}
      <kbd
        aria-hidden
        className="rounded border px-1.5 font-sans text-[11px] text-muted-foreground max-lg:hidden"
      >
        E
      </kbd>
    </Button>
  )
}
