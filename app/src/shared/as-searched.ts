/** As every search compares it. Most Russians type "е" for "ё", and macOS stores names with their accents apart. */
export const asSearched = (text: string): string => text.normalize('NFC').toLowerCase().replaceAll('ё', 'е');
