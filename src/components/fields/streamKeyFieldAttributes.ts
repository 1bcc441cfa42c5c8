/**
 * For fields that hold a key: neither the browser nor a password manager may fill, correct or keep what is in them.
 */
export const STREAM_KEY_FIELD_ATTRIBUTES = Object.freeze({
  autoComplete: 'off',
  autoCorrect: 'off',
  autoCapitalize: 'off',
  spellCheck: false,
  'data-1p-ignore': 'true',
  'data-lpignore': 'true',
  'data-bwignore': 'true',
  'data-form-type': 'other',
})
