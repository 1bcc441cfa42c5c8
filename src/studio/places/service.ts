import { useEffect, type ComponentType } from 'react'
import type { Studio } from '../state/Studio'
import { useStudio } from '../state/useStudio'

/** Runs a function for as long as its line is mounted; the signal aborts when it no longer is. */
export function service(follow: (studio: Studio, signal: AbortSignal) => void): ComponentType {
  return function Service() {
    const studio = useStudio()
    useEffect(() => {
      const mounted = new AbortController()
      follow(studio, mounted.signal)
      return () => mounted.abort()
    }, [studio])
    return null
  }
}
