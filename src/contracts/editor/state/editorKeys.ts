/*
 * Maps a key press to an editor command and returns it without running it, so the caller can tell
 * a key the editor takes from one the browser keeps. A locked editor takes none. Undo, redo and
 * Escape work on every step, the other keys only with a selected field on the fields step.
 */
import { type ContractEditor, STEP } from './ContractEditor'

const NUDGE = { fine: 0.005, coarse: 0.02 }
const ARROWS = new Map([
  ['arrowleft', { x: -1, y: 0 }],
  ['arrowright', { x: 1, y: 0 }],
  ['arrowup', { x: 0, y: -1 }],
  ['arrowdown', { x: 0, y: 1 }],
])

type KeyPress = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'shiftKey'>

/** What a key does in the editor; nothing where the browser should keep it. */
export function commandForKey(editor: ContractEditor, press: KeyPress): (() => void) | undefined {
  if (editor.isLocked) return undefined
  const key = press.key.toLowerCase()
  const isCommand = press.ctrlKey || press.metaKey
  if (isCommand && key === 'z') return press.shiftKey ? editor.redo : editor.undo
  if (isCommand && key === 'y') return editor.redo
  if (key === 'escape') return () => editor.state.patch({ armedType: null, selectedId: null })

  const field = editor.selected
  if (!field || editor.state.get().step !== STEP.fields) return undefined
  if (isCommand && key === 'd') return editor.duplicateSelected
  if (key === 'delete' || key === 'backspace') return editor.deleteSelected
  const arrow = ARROWS.get(key)
  const distance = press.shiftKey ? NUDGE.coarse : NUDGE.fine
  // With Shift, the right arrow moves a field from x 0.5 to 0.52, without it to 0.505.
  return (
    arrow &&
    (() => editor.editField(field.id, { x: field.x + arrow.x * distance, y: field.y + arrow.y * distance }))
  )
}
