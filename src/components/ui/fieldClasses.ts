/** What all fields share: border, fill, focus, the looks of a wrong and of a disabled one. */
export const FIELD_CLASSES = [
  'w-full min-w-0 rounded-lg border border-input bg-field text-base transition-colors md:text-sm',
  'hover:border-control field-focus:border-ring field-focus:ring-2 field-focus:ring-ring/35 field-focus:outline-none',
  'aria-invalid:border-destructive aria-invalid:field-focus:ring-destructive/35',
  'disabled:cursor-not-allowed disabled:opacity-50 disabled:hover:border-input',
].join(' ')
