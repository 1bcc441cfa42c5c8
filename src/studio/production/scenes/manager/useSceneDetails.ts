import { useRef } from 'react'
import type { Scene, SceneFields } from '@/stage/rules/scenes/scene'

type TypedField = 'name' | 'group' | 'description' | 'duration_sec'

/**
 * Saves each field of a scene's details separately. The details close after a save, unless the host
 * is still editing.
 */
export function useSceneDetails(
  scene: Scene,
  update: (changes: Partial<SceneFields>) => Promise<boolean>,
  fold: () => void,
) {
  const hasFocus = useRef(false)
  const unsent = useRef(new Set<string>())

  async function save(changes: Partial<SceneFields>): Promise<boolean> {
    if (!(await update(changes))) return false
    for (const field of Object.keys(changes)) unsent.current.delete(field)
    if (!hasFocus.current && unsent.current.size === 0) fold()
    return true
  }

  /** The properties of a field that is saved when it is left, if it has changed. */
  const typedField = <Name extends TypedField>(name: Name, read: (typed: string) => Scene[Name]) => ({
    defaultValue: scene[name],
    onChange: () => void unsent.current.add(name),
    onBlur({ target }: { target: { value: string } }) {
      const value = read(target.value)
      // A colleague may have changed what this field still shows.
      if (!unsent.current.has(name)) return
      if (value === scene[name]) unsent.current.delete(name)
      else void save({ [name]: value })
    },
  })

  /**
   * For the element around all fields. In React it also gets the events of lists that are drawn
   * elsewhere in the page.
   */
  const watchFocus = {
    onFocus: () => void (hasFocus.current = true),
    onBlur: () => void (hasFocus.current = false),
  }

  return { save, typedField, watchFocus }
}

export type SceneDetailsForm = ReturnType<typeof useSceneDetails>
