// Runs in the audio thread, before the worklet of the noise suppression. That never opens its port, so "destroy" wouldn't
// reach it, and it would stay for as long as the audio context does.
const register = globalThis.registerProcessor
globalThis.registerProcessor = (name, Processor) =>
  register(
    name,
    class extends Processor {
      constructor(options) {
        super(options)
        this.port.start()
      }

      process(inputs, outputs) {
        return super.process(inputs, outputs) && !this.destroyed
      }
    },
  )
