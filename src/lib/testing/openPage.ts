/** Puts the test's page at an address, without loading anything. */
export function openPage(address: string): void {
  const page = window as Window & { happyDOM?: { setURL: (address: string) => void } }
  page.happyDOM?.setURL(address)
}
