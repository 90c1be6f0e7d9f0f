import { File, Paths } from 'expo-file-system';
import { jest } from '@jest/globals';

// A phone's printer, and its share sheet.

let printed = 0;

const printer = {
  /** Keeps the page itself in place of a PDF of it. */
  async printToFileAsync({ html }: { html: string }) {
    const file = new File(Paths.cache, `${++printed}.pdf`);
    file.create();
    await file.write(html);
    return { uri: file.uri, numberOfPages: 1 };
  },
};

export const shareSheet = {
  isAvailableAsync: async () => true,
  shareAsync: jest.fn(async (_uri: string, _options: object) => ({})),
};

// Where Expo's packages look for their native half
Object.assign(Object(globalThis).expo.modules, { ExpoPrint: printer, ExpoSharing: shareSheet });
