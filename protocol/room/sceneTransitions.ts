import { choiceOf } from '../fields'

const STYLES = ['cut', 'fade', 'slide'] as const

/** How a scene comes on. It is told with the change and never stored: who joins later just sees the scene. */
export type SceneTransitionStyle = (typeof STYLES)[number]

/** A style from outside; what is none is a cut. */
export const readTransitionStyle = (value: unknown): SceneTransitionStyle => choiceOf(value, STYLES, 'cut')
