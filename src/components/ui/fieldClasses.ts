/** What all fields share: border, fill, focus, the looks of a wrong and of a disabled one. */
export const FIELD_CLASSES = [
  'w-full min-w-0 rounded-lg border border-input bg-field text-base transition-colors md:text-sm',
  'hover:border-control focus-visible:border-ring focus-visible:ring-2 focus-visible:ring-ring/35 focus-visible:outline-none',
  'aria-invalid:border-destructive aria-invalid:focus-visible:ring-destructive/35',
  'disabled:cursor-not-allowed disabled:opacity-50 disabled:hover:border-input',
].join(' ')
