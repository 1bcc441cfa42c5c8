/** Repeats a long name under its input, of which a phone shows only the beginning. */
export const wholeName = (name: string) => name.length > 24 && <span className="wrap-anywhere">{name}</span>
