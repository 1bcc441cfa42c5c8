import { useCallback, useState, type Ref, type RefCallback } from 'react'

function feedRef<Node>(ref: Ref<Node> | undefined, node: Node | null) {
  if (typeof ref === 'function') return ref(node)
  if (ref) ref.current = node
}

/**
 * A ref for an element, and the element as state, so that effects run again when it appears or
 * changes. The ref also fills the caller's own one.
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
