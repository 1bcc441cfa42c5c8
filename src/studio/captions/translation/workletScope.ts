interface WorkletScope {
  sampleRate: number
  AudioWorkletProcessor: new () => { readonly port: MessagePort }
  registerProcessor: (name: string, processor: new (options: never) => object) => void
}

/** What the browser's audio thread offers to a module that runs in it. */
export const workletScope = globalThis as unknown as WorkletScope
