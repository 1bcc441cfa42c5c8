import { createContext, useContext, type ReactNode } from 'react'

const IsReadOnly = createContext(false)

/** The screens inside show somebody else's records, as in the staff's account view, and offer no change. */
export const ReadOnlyScope = ({ children }: { children: ReactNode }) => (
  <IsReadOnly value>{children}</IsReadOnly>
)

/** Whether this screen may only show: no button that changes or launches, no request of its own. */
export const useIsReadOnly = (): boolean => useContext(IsReadOnly)
