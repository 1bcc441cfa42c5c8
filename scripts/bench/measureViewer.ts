export const measureViewer = (): Promise<string> => Promise.resolve('')
