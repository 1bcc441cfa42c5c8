/*
 * Draws a fixed list of keyboard shortcuts, with the command key named to suit the user's
 * platform.
 */
import { text, useTranslation } from '@/lib/language/translate'
import { EditorPanel } from '../EditorPanel'

/**
 * Worked out once, when the module loads, so the module can be imported only where `navigator`
 * exists.
 */
const COMMAND = /Mac|iPad|iPhone/.test(navigator.userAgent) ? '⌘' : 'Ctrl'
/**
 * Used for display only: changing an entry changes the help, not what a key does. The action
 * serves as the React key of its row and each key name as the React key within it, so actions must
 * differ from each other, and so must the keys of one entry.
 */
const SHORTCUTS = [
  { action: text('Move a little'), keys: ['←', '↑', '↓', '→'] },
  { action: text('Move further'), keys: ['Shift', '→'] },
  { action: text('Duplicate'), keys: [COMMAND, 'D'] },
  { action: text('Delete field'), keys: ['Del'] },
  { action: text('Undo'), keys: [COMMAND, 'Z'] },
  { action: text('Redo'), keys: [COMMAND, 'Y'] },
  { action: text('Stop placing'), keys: ['Esc'] },
]

/** Stands in the place of the field settings while no field is selected. */
export function KeyboardHelp() {
  const t = useTranslation()
  return (
    <EditorPanel className="hv-editor-keys" title={t('Keyboard shortcuts')}>
      <dl className="grid gap-2.5 text-xs">
        {SHORTCUTS.map(({ action, keys }) => (
          <div key={action} className="flex items-center justify-between gap-3">
            <dt className="text-muted-foreground">{t(action)}</dt>
            <dd className="flex gap-1">
              {keys.map((key) => (
                <kbd
                  key={key}
                  className="grid h-6 min-w-6 place-items-center rounded-md border bg-field px-1.5 font-sans"
                >
                  {key}
                </kbd>
              ))}
            </dd>
          </div>
        ))}
      </dl>
    </EditorPanel>
  )
}
