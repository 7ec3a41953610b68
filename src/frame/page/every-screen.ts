// What every screen wears, installed in this order. A fault in one never stops the page.
const installers: [name: string, install: () => void][] = []

for (const [name, install] of installers) {
  try {
    install()
  } catch (error) {
    console.error(name, error)
  }
}

export {}
