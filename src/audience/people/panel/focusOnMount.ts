import { focusWithoutKeyboard } from '@/components/forms/focusWithoutKeyboard'

/** The `ref` of a field that a press has just opened. */
export function focusOnMount(field: HTMLElement | null): void {
  if (field) focusWithoutKeyboard(field)
}
