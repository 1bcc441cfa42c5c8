import { useEffect, useState } from 'react'
import { importSpare } from '@/lib/lazy/loadFailure'
import { useStudioLayoutKind } from '../page/studioLayout'
import { shownLayout } from './shownLayout'
import { useLayoutFacts } from './useLayoutFacts'

const loadPhoneRule = () => importSpare(() => import('@/stage/rules/layouts/phoneStageLayout'))

type PhoneRule = Awaited<ReturnType<typeof loadPhoneRule>>['phoneStageLayout']

/**
 * The layout of this page's stage. On a phone, the room's layout may be simplified, but not one
 * that the person chose.
 */
export function useShownLayout(): string {
  const facts = useLayoutFacts()
  const isPhone = useStudioLayoutKind() !== 'desk' && !facts.recorderLayout
  const [simplify, setSimplify] = useState<PhoneRule | null>(null)
  useEffect(() => {
    // Until the rule is loaded, or if that fails, the layout isn't simplified.
    if (isPhone)
      void loadPhoneRule().then(
        ({ phoneStageLayout }) => setSimplify(() => phoneStageLayout),
        () => {},
      )
  }, [isPhone])

  const layout = shownLayout(facts)
  const isOwn = facts.isShareActive && facts.shareChoice?.layoutId === layout
  return isPhone && simplify && !isOwn ? simplify(layout, { hasScreenShare: facts.isShareActive }) : layout
}
