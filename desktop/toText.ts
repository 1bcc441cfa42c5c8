/** Pages may send any value. Returns it as text, and an empty text for null and undefined. */
export const toText = (value: unknown): string => String((value ?? '') as string | number | boolean)
