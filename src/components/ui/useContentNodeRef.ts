import { useCallback, useState, type Ref, type RefCallback } from 'react'

function feedRef<Node>(ref: Ref<Node> | undefined, node: Node | null) {
  if (typeof ref === 'function') return ref(node)
  if (ref) ref.current = node
}

/**
 * The element a reference points to, held as state so that effects run again when it appears or changes, and the
 * reference to give to it, which also feeds the caller's own.
 */
export function useContentNodeRef<Node extends HTMLElement>(
  forwarded?: Ref<Node>,
): [Node | null, RefCallback<Node>] {
  const [node, setNode] = useState<Node | null>(null)
  const ref = useCallback(
    (next: Node | null) => {
      setNode(next)
      return feedRef(forwarded, next)
    },
    [forwarded],
  )
  return [node, ref]
}
