import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { AnyRecord } from '@protocol/fields'
import type { ElementKind } from '@/lib/elements/elementKinds'
import type { WendroIntent } from '@/lib/elements/wendroCatalog'
import { getWendroTypeEntry } from '../catalog/wendroTypeCatalog'
import { getWendroIntentForType } from '../catalog/wendroTypes'
import { useDictation } from '../dictation/useDictation'
import type { WendroChoice } from '../wendroRequest'

/** A request to start from. */
export interface WendroSeed {
  prompt: string
  /** A kind, or an alias of one. */
  type?: string | null
}

export interface WendroDraftOptions {
  /** Makes and saves the element, and shows failures itself. The answer true empties the box. */
  onGenerate: (request: string, intent: WendroIntent | null, choice: WendroChoice) => Promise<boolean>
  generating: boolean
  tone: WendroIntent | null
  setTone: (tone: WendroIntent | null) => void
  /** Each new record replaces what the box holds. */
  remixSeed?: WendroSeed | null
  /** Hears what the box holds, so that another composer can start from it. */
  onDraft?: (draft: WendroSeed) => void
}

interface Draft {
  seed?: WendroSeed | null
  prompt: string
  type: string | null
  file: AnyRecord | null
}

const draftFrom = (seed?: WendroSeed | null): Draft => ({
  seed,
  prompt: seed?.prompt ?? '',
  type: seed?.type ?? null,
  file: null,
})

/** The request that a host is putting together: its words, and the kind and file if they chose any. */
export function useWendroDraft({
  onGenerate,
  generating,
  tone,
  setTone,
  remixSeed,
  onDraft,
}: WendroDraftOptions) {
  const [draft, setDraft] = useState(() => draftFrom(remixSeed))
  if (remixSeed && remixSeed !== draft.seed) setDraft(draftFrom(remixSeed))
  const patch = (fields: Partial<Draft>) => setDraft((held) => ({ ...held, ...fields }))
  const box = useRef<HTMLTextAreaElement>(null)
  const focus = () => box.current?.focus()
  const { prompt, type, file } = draft
  const tell = useEffectEvent((held: WendroSeed) => onDraft?.(held))
  useEffect(() => tell({ prompt, type }), [prompt, type])
  const dictation = useDictation({ value: prompt, setValue: (spoken) => patch({ prompt: spoken }), focus })
  const entry = getWendroTypeEntry(type)
  const canSubmit = !generating && (!!prompt.trim() || !!file)

  return {
    box,
    prompt,
    file,
    dictation,
    canSubmit,
    /** The chosen kind, and the category that is shown with it. */
    entry,
    intent: entry?.intent ?? tone,
    write(this: void, words: string) {
      dictation.cancel()
      patch({ prompt: words })
      focus()
    },
    setFile: (picked: AnyRecord | null) => patch({ file: picked }),
    chooseCategory(this: void, intent: WendroIntent | null) {
      setTone(intent)
      patch({ type: null, file: null })
      focus()
    },
    chooseKind(this: void, type: ElementKind | null) {
      // If the kind is removed, its category stays chosen.
      if (!type) setTone(getWendroIntentForType(draft.type))
      patch({ type, file: null })
      focus()
    },
    async submit(this: void) {
      if (!canSubmit) return
      dictation.cancel()
      const isCreated = await onGenerate(prompt, entry?.intent ?? tone, {
        type: entry?.type,
        sourceAsset: file,
      })
      if (isCreated) patch({ prompt: '', type: null, file: null })
    },
  }
}

export type WendroDraft = ReturnType<typeof useWendroDraft>
