/*
 * Builds form controls that carry their own label and leave their state to the owner. The select
 * sits in the shared `Field`, which hands its attributes down through a render function, while the
 * radio card puts a native input inside its label, so that a click anywhere on the card chooses
 * it.
 */
import type { ComponentProps, ReactNode } from 'react'
import { Field, type FieldProps } from '@/components/ui/Field'
import { NativeSelect } from './NativeSelect'

/**
 * `children` is dropped from the field's props only, so a select still takes its options as
 * children.
 */
type Labeled<Control> = Omit<FieldProps, 'children'> &
  Omit<Control, 'onChange'> & { onChange: (value: string) => void }

/** A native select with its label. */
export function NativeSelectField(props: Labeled<ComponentProps<'select'>>) {
  // `className` styles the field, not the select. What remains is spread after the field's
  // attributes, so a caller's prop wins over one of the same name.
  const { label, help, error, className, onChange, ...select } = props
  return (
    <Field label={label} help={help} error={error} className={className}>
      {(attributes) => (
        <NativeSelect {...attributes} {...select} onChange={(event) => onChange(event.target.value)} />
      )}
    </Field>
  )
}

/**
 * `title` is taken out of the input's props because here it is the visible heading, not the
 * browser's tooltip.
 */
interface RadioCardProps extends Omit<ComponentProps<'input'>, 'title' | 'children'> {
  title: string
  children: ReactNode
}

/** One of a few choices that each need a line of explanation. */
export function RadioCard({ title, children, ...input }: RadioCardProps) {
  return (
    <label className="grid min-w-0 cursor-pointer grid-cols-[auto_1fr] content-start gap-x-3 gap-y-0.5 rounded-xl border bg-field p-3.5 text-sm transition-colors hover:border-control has-checked:border-ring has-checked:bg-primary/10 has-disabled:cursor-not-allowed has-disabled:opacity-60">
      <input type="radio" className="focus-ring row-span-2 mt-0.5 size-4 accent-primary" {...input} />
      <span className="min-w-0 font-medium wrap-anywhere">{title}</span>
      <span className="min-w-0 text-xs wrap-anywhere text-muted-foreground">{children}</span>
    </label>
  )
}
