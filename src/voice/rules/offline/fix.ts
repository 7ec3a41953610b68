// Mends what the English speech model often writes in place of a counter's words: "in voice" → "invoice".

const proforma = 'pro[ -]?forma|pro[ -]?former|performa|perfoma|performer|performance'
const amount = String.raw`(?:rs\.?|₹)?\s*[\d.]+\s*(?:%|percent|per cent|rupees?|rs)?`
/** In this order. */
const rewrites: [RegExp, string][] = [
  [/\b([a-z]+)-(?=\d)/gi, '$1 '],
  [/\bin[ -]voice\b/gi, 'invoice'],
  [new RegExp(String.raw`\b(generate|make|create|prepare) (?:(?:a|the) )?(?:${proforma})\b`, 'gi'), '$1 proforma'],
  [new RegExp(String.raw`\b(?:${proforma}) invoice\b`, 'gi'), 'proforma invoice'],
  [/\$\s*(?=\d)/g, ''],
  [/([a-z\d])\s*:\s*(?=[a-z\d])/gi, '$1 '],
  [/\bm[\s.]*r[\s.]*p(?![a-z])\.?(?:\s*\.(?!\d))*/gi, 'MRP'],
  [/\b(control|ctrl|alt|shift)\s*\+\s*/gi, '$1 '],
  [/\b(control|ctrl|alt)\s+(?:yes|ass|es)\b/gi, '$1 s'],
  [/^\s*(?:i['’]ll|ill|old|all|olt|alter)\s+([a-z])[.!]?\s*$/i, 'alt $1'],
  [/\b(mrp|qty|quantity|price|rate)(?=\d)/gi, '$1 '],
  [/\b(?:u[\s.]*o[\s.]*m|you\s?om)\b(?:\s*\.(?!\d))*/gi, 'UOM'],
  [/\buom (?:(?:is|as|to) )?(?:kilos?|kilogram|kilograms|kgs)\b/gi, 'UOM kg'],
  [
    /^\s*(?:please )?(?:change|set|update|make|put|increase|decrease|reduce|edit) (?:the )?(qty|quantity|price|rate|mrp|discount)\b\s*(?:(?:to|is|as)\b\s*)?/i,
    '$1 ',
  ],
  [new RegExp(String.raw`^\s*(?:please )?(?:give|apply|add) (?:a )?(?=${amount}\s*discount\b)`, 'i'), ''],
]

/** Replaces what the English speech model often writes for a counter's words: "in voice" → "invoice". */
export const fix = (text: string) => rewrites.reduce((fixed, [from, to]) => fixed.replace(from, to), text)
