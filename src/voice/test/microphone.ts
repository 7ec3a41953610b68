declare const window: { begin(pitch?: number): void; end(): Promise<void>; speak(pitch?: number): Promise<void>; microphones: MediaStreamTrack[] }

/** Runs in the page: speech is a tone. What it says stands in the service's script, or is known by its pitch. */
export function microphone() {
  const sound = new AudioContext()
  const microphone = sound.createMediaStreamDestination()
  const voice = new GainNode(sound, { gain: 0 })
  const tone = new OscillatorNode(sound, { frequency: 300 })
  tone.connect(voice).connect(microphone)
  tone.start()
  window.microphones = []
  navigator.mediaDevices.getUserMedia = async () => {
    await new Promise(done => setTimeout(done, 100)) // the user is asked
    const stream = microphone.stream.clone()
    window.microphones.push(...stream.getTracks())
    return stream
  }
  window.begin = (pitch = 300) => {
    tone.frequency.value = pitch
    voice.gain.value = 0.5
  }
  window.end = () => {
    voice.gain.value = 0
    return new Promise(done => setTimeout(done, 600))
  }
  window.speak = async pitch => {
    window.begin(pitch)
    await new Promise(done => setTimeout(done, 300))
    await window.end()
  }
}
