import { useEffect, useState } from 'react'
import { importSpare } from '@/lib/lazy/loadFailure'
import { useStudioLayoutKind } from '../page/studioLayout'
import { shownLayout } from './shownLayout'
import { useLayoutFacts } from './useLayoutFacts'

const loadPhoneRule = () => importSpare(() => import('@/stage/rules/layouts/phoneStageLayout'))

type PhoneRule = Awaited<ReturnType<typeof loadPhoneRule>>['phoneStageLayout']

/** The layout of this page's stage. On a phone a simpler one may stand for the room's, never for the person's own. */
export function useShownLayout(): string {
  const facts = useLayoutFacts()
  const isPhone = useStudioLayoutKind() !== 'desk' && !facts.recorderLayout
  const [simplify, setSimplify] = useState<PhoneRule | null>(null)
  useEffect(() => {
    // Without the rule the stage arranges the layout as it is.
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
