/*
 * Renders a fixed list of keyboard shortcuts as rows of key caps; it only shows them and binds no
 * keys.
 */
import { Keyboard } from 'lucide-react'
import { text, useTranslation } from '@/lib/language/translate'
import { SettingsSection } from './SettingsRow'

/**
 * Wording is marked with `text` here, outside a component, and translated by `t` on render. `does`
 * and each key double as React keys, so descriptions must differ, and so must the keys within one
 * row.
 */
const HOTKEYS = [
  { does: text('Hold to talk while you are muted'), keys: [text('Space')] },
  { does: text('Start or stop sharing your screen'), keys: ['Alt', 'S'] },
  { does: text('Send a chat message'), keys: ['Enter'] },
  { does: text('Close a dialog or menu'), keys: ['Esc'] },
]

export function HotkeysTab() {
  const t = useTranslation()
  return (
    <SettingsSection icon={Keyboard} title={t('Keyboard')}>
      {HOTKEYS.map(({ does, keys }) => (
        <div key={does} className="flex items-center gap-1.5 text-sm">
          <span className="flex-1">{t(does)}</span>
          {keys.map((key) => (
            <kbd
              key={key}
              className="rounded-md border border-b-2 border-input bg-field px-2 py-0.5 font-sans text-xs font-medium"
            >
              {t(key)}
            </kbd>
          ))}
        </div>
      ))}
    </SettingsSection>
  )
}
