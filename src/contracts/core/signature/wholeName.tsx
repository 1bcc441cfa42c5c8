/**
 * Repeats a long name under its input. The sender has prefilled it, and a phone shows only its
 * beginning.
 */
export const wholeName = (name: string) => name.length > 24 && <span className="wrap-anywhere">{name}</span>
