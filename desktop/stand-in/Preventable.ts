/** An event that a listener can call off, as the runtime hands it out. */
export class Preventable {
  defaultPrevented = false

  constructor(details: object = {}) {
    Object.assign(this, details)
  }

  preventDefault(): void {
    this.defaultPrevented = true
  }
}
