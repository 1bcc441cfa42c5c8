import { FIELD_CLASSES } from '@/components/ui/fieldClasses'

/** The field-like button that opens a picker; its text may take several lines. */
export const PICKER_TRIGGER_CLASSES = [
  FIELD_CLASSES,
  'flex min-h-9 items-center gap-2 px-3 py-1.5 text-left wrap-anywhere pointer-coarse:min-h-11',
  'aria-expanded:border-ring [&>svg]:size-4 [&>svg]:shrink-0 [&>svg]:text-muted-foreground',
].join(' ')

/** A trigger is announced with what it is for and what it holds. */
export const nameTrigger = (label: string | undefined, shown: string): string =>
  label ? `${label}, ${shown}` : shown
