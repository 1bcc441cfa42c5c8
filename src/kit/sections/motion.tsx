/*
 * Lets people set off the product's motion by hand: confetti, a burst of particles on click, and a
 * timed entrance. Each effect starts from a press and none plays on mount. Confetti is fired by
 * plain function calls, the burst keeps its particles in a hook and renders them, and the timeline
 * works directly on DOM nodes reached through a ref.
 */
import { useRef } from 'react'
import { Button } from '@/components/ui/Button'
import { ClickBurstParticle } from '@/lib/motion/ClickBurstParticle'
import { fireReactionConfetti, resetAllConfetti } from '@/lib/motion/confetti'
import { backOut, expoOut } from '@/lib/motion/easing'
import { createTimeline } from '@/lib/motion/timeline'
import { useClickBurst } from '@/lib/motion/useClickBurst'
import type { KitSection } from '../kitSection'
import { Specimen, SpecimenGrid } from '../Specimen'

/**
 * Each word is also its React key, so a repeated word would need another key.
 */
const WORDS = ['Doors', 'open', 'at', 'eight']

function TimelineSpecimen() {
  const card = useRef<HTMLDivElement>(null)
  // Runs on each press and looks the nodes up at that moment, when the card is mounted; during the
  // first render the ref is still null. The card comes in first and the words overlap it: with at
  // 0.2 and a stagger of 0.06, the fourth word is due at 0.2 + 3 × 0.06 = 0.38, before the card's
  // 0.5 is over.
  const play = () =>
    createTimeline()
      .from(card.current, { opacity: 0, translate: '0 20px' }, { duration: 0.5, ease: expoOut })
      .from(
        card.current?.querySelectorAll('span'),
        { opacity: 0, translate: '0 110%', rotate: '6deg' },
        { at: 0.2, duration: 0.55, stagger: 0.06, ease: backOut() },
      )
  return (
    <Specimen name="createTimeline: steps at their times">
      <div ref={card} className="flex gap-1.5 rounded-xl border bg-card px-5 py-4 text-xl font-semibold">
        {WORDS.map((word) => (
          <span key={word}>{word}</span>
        ))}
      </div>
      <Button variant="outline" onClick={play}>
        Play
      </Button>
    </Specimen>
  )
}

function ClickBurstSpecimen() {
  const { particles, handleClick, removeParticle } = useClickBurst()
  // A click on the inner button bubbles up to the same handler, which makes it the place to check
  // that a control inside the area is told apart from the empty part. The id is split off because
  // it serves as the key and names the particle to drop in onDone. Without that removal, finished
  // particles would pile up in the list.
  return (
    <Specimen name="useClickBurst: click on the empty part">
      {/* oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions -- decoration, nothing to reach by keyboard */}
      <div onClick={handleClick} className="grid h-28 w-full place-items-center rounded-xl border bg-card">
        <Button variant="ghost">Not here</Button>
      </div>
      {particles.map(({ id, ...particle }) => (
        <ClickBurstParticle key={id} {...particle} onDone={() => removeParticle(id)} />
      ))}
    </Specimen>
  )
}

function Motion() {
  // clientX and clientY are measured from the window's corner, not from the button or the page.
  return (
    <SpecimenGrid>
      <Specimen name="fireReactionConfetti: from where it was asked for">
        <Button
          variant="outline"
          onClick={({ clientX, clientY }) => fireReactionConfetti({ x: clientX, y: clientY })}
        >
          Celebrate
        </Button>
        <Button
          variant="outline"
          onClick={({ clientX, clientY }) =>
            fireReactionConfetti({ x: clientX, y: clientY, shapes: ['star'], scalar: 1.4 })
          }
        >
          Stars
        </Button>
        <Button variant="ghost" onClick={resetAllConfetti}>
          Clear
        </Button>
      </Specimen>
      <ClickBurstSpecimen />
      <TimelineSpecimen />
    </SpecimenGrid>
  )
}

export const section: KitSection = {
  id: 'motion',
  title: 'Motion',
  about: 'Moments worth celebrating. All of it stays away from people who prefer less motion.',
  order: 150,
  Content: Motion,
}
