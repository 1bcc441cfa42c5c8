import { choiceOf } from '../fields'

const STYLES = ['cut', 'fade', 'slide'] as const

/**
 * How a scene appears. It is sent with the change but never stored: somebody who joins later sees
 * the finished scene.
 */
export type SceneTransitionStyle = (typeof STYLES)[number]

/** Reads a style from outside. An unknown one becomes a cut. */
export const readTransitionStyle = (value: unknown): SceneTransitionStyle => choiceOf(value, STYLES, 'cut')
