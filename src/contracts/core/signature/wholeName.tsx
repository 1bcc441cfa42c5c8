/** Stands under the input of a signer's name: the sender has entered it at first, and a phone shows only how it begins. */
export const wholeName = (name: string) => name.length > 24 && <span className="wrap-anywhere">{name}</span>
