/*
 * Shows check boxes, switches and sliders in their states. Choice makes an id and hands it to a
 * render function, so that label and control are tied together whatever the control is. Check
 * boxes and switches keep their own state after a starting value; the volume slider is driven by
 * state here, because its number is also shown beside it.
 */
import { useId, useState, type ReactNode } from 'react'
import { Checkbox } from '@/components/ui/Checkbox'
import { Label } from '@/components/ui/Label'
import { Slider } from '@/components/ui/Slider'
import { Switch } from '@/components/ui/Switch'
import { FORCED_FOCUS } from '../forcedStates'
import type { KitSection } from '../kitSection'
import { Specimen, SpecimenGrid } from '../Specimen'

/**
 * The function passed as children must put the id on its control. If it does not, the label points
 * at nothing, and pressing it does nothing.
 */
function Choice({ label, children }: { label: string; children: (id: string) => ReactNode }) {
  // Labels such as "Off", "On" and "Focus" occur twice in this section, so an id made from the
  // label would clash. useId differs for each instance.
  const id = useId()
  return (
    <div className="flex w-full items-center gap-3">
      {children(id)}
      <Label htmlFor={id}>{label}</Label>
    </div>
  )
}

function Volume() {
  // The slider works with a list, one number per thumb. The single value is wrapped on the way in
  // and unwrapped on the way out; the default of 0 covers an empty list and keeps the state a
  // number.
  const [volume, setVolume] = useState(70)
  return (
    <>
      <Slider
        aria-label="Volume"
        aria-valuetext={`${volume} percent`}
        value={[volume]}
        onValueChange={([next = 0]) => setVolume(next)}
        className="flex-1"
      />
      <span className="w-10 text-right text-sm tabular-nums">{volume}%</span>
    </>
  )
}

/**
 * defaultChecked sets only the starting value, so the enabled examples can still be switched by
 * hand. "indeterminate" is the third state, for a parent whose children are partly chosen.
 */
function Choices() {
  return (
    <SpecimenGrid>
      <Specimen name="Checkbox: chosen now, saved with the form">
        <Choice label="Off">{(id) => <Checkbox id={id} />}</Choice>
        <Choice label="On">{(id) => <Checkbox id={id} defaultChecked />}</Choice>
        <Choice label="Some of them">{(id) => <Checkbox id={id} defaultChecked="indeterminate" />}</Choice>
        <Choice label="Focus">{(id) => <Checkbox id={id} className={FORCED_FOCUS} />}</Choice>
        <Choice label="Wrong">{(id) => <Checkbox id={id} aria-invalid />}</Choice>
        <Choice label="Disabled">{(id) => <Checkbox id={id} disabled defaultChecked />}</Choice>
      </Specimen>
      <Specimen name="Switch: happens at once">
        <Choice label="Off">{(id) => <Switch id={id} />}</Choice>
        <Choice label="On">{(id) => <Switch id={id} defaultChecked />}</Choice>
        <Choice label="Focus">{(id) => <Switch id={id} defaultChecked className={FORCED_FOCUS} />}</Choice>
        <Choice label="Disabled, off">{(id) => <Switch id={id} disabled />}</Choice>
        <Choice label="Disabled, on">{(id) => <Switch id={id} disabled defaultChecked />}</Choice>
      </Specimen>
      <Specimen name="Slider, and a disabled one">
        <Volume />
        <Slider aria-label="Gain" disabled defaultValue={[30]} />
      </Specimen>
    </SpecimenGrid>
  )
}

export const section: KitSection = {
  id: 'choices',
  title: 'Choices',
  about: 'Check boxes, switches and sliders. Their labels can be pressed too.',
  order: 230,
  Content: Choices,
}
