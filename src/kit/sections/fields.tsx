/*
 * Shows text inputs in their states, each set in a Field. Field hands its child function a set of
 * attributes, and the function spreads them on the input; that is how label, help and error reach
 * a control that Field does not know. The values are starting values, so people can type in the
 * enabled inputs without any state here.
 */
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Textarea } from '@/components/ui/Textarea'
import { FORCED_FOCUS, FORCED_HOVER } from '../forcedStates'
import type { KitSection } from '../kitSection'
import { LONG_TEXT, SpecimenGrid } from '../Specimen'

/**
 * The attributes are spread last, so where both set the same prop, Field wins. Keep that order,
 * and do not leave the spread out: the input would lose what Field gives it.
 */
function Fields() {
  // The errors are fixed texts and no check runs. A browser's own check for type="email" would
  // even accept "ada@example", as it does not ask for a dot. The long text is well over 160
  // characters, so its error fits. A date input takes its value as year-month-day, however the
  // browser then displays it.
  return (
    <SpecimenGrid>
      <Field label="Empty" help="People see this before they join.">
        {(attributes) => <Input placeholder="Name of the event" {...attributes} />}
      </Field>
      <Field label="Filled">{(attributes) => <Input defaultValue="Spring release" {...attributes} />}</Field>
      <Field label="Hover">
        {(attributes) => <Input className={FORCED_HOVER} defaultValue="Spring release" {...attributes} />}
      </Field>
      <Field label="Focus">
        {(attributes) => <Input className={FORCED_FOCUS} defaultValue="Spring release" {...attributes} />}
      </Field>
      <Field label="Wrong" error="Enter an e-mail address, like ada@example.com.">
        {(attributes) => <Input type="email" defaultValue="ada@example" {...attributes} />}
      </Field>
      <Field label="Disabled" help="Only owners can change this.">
        {(attributes) => <Input disabled defaultValue="Spring release" {...attributes} />}
      </Field>
      <Field label="Very long">{(attributes) => <Input defaultValue={LONG_TEXT} {...attributes} />}</Field>
      <Field label="A file">{(attributes) => <Input type="file" {...attributes} />}</Field>
      <Field label="A date">
        {(attributes) => <Input type="date" defaultValue="2031-04-17" {...attributes} />}
      </Field>
      <Field label="Several lines">
        {(attributes) => <Textarea placeholder="What is it about?" {...attributes} />}
      </Field>
      <Field label="Several lines, long" error="Use 160 characters or less.">
        {(attributes) => <Textarea defaultValue={LONG_TEXT} {...attributes} />}
      </Field>
      <Field label="Several lines, disabled">
        {(attributes) => <Textarea disabled defaultValue="Doors open at six." {...attributes} />}
      </Field>
    </SpecimenGrid>
  )
}

/**
 * 210 puts the fields right after the buttons at 200 and before the choices at 230.
 */
export const section: KitSection = {
  id: 'fields',
  title: 'Fields',
  about:
    'Field sets them: label above, help under it, the error in its place and in words. The first wrong field gets the focus.',
  order: 210,
  Content: Fields,
}
