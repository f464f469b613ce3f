/** A set of listeners; one that throws disturbs neither the others nor the caller. */
export function createListeners<Event extends unknown[]>() {
  const listeners = new Set<(...event: Event) => void>()
  return {
    /** Returns the function that ends the subscription. */
    subscribe(listener: (...event: Event) => void): () => void {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },
    notify(...event: Event) {
      for (const listener of [...listeners]) {
        try {
          listener(...event)
        } catch (error) {
          console.error(error)
        }
      }
    },
  }
}
