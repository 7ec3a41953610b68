// Stands in for public map servers: one grey tile for everywhere, and three places for every search.
export const isTile = (path: string) => /(tile\/)?\d+\/\d+\/\d+(\.png)?$/.test(path)

export const tile = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGN4BAAA5ADjZGQbiAAAAABJRU5ErkJggg==', 'base64')

export const places = [
  { display_name: 'Mysuru, Karnataka, India', lat: '12.3051828', lon: '76.6553609' },
  { display_name: 'Mandya, Karnataka, India', lat: '12.5220985', lon: '76.8975280' },
  { display_name: 'Srirangapatna, Mandya, Karnataka, India', lat: '12.4215900', lon: '76.6931500' },
]
