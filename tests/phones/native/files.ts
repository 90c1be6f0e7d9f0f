import { Directory, File, Paths } from 'expo-file-system';

// The package's own mock plays the files of a phone for its newer functions. These are the older ones, on the same files.

const entryAt = (uri: string) => (Paths.info(uri).isDirectory ? new Directory(uri) : new File(uri));

export async function getInfoAsync(uri: string) {
  const { exists, size } = entryAt(uri);
  return { exists, size };
}

export const readAsStringAsync = (uri: string, { encoding }: { encoding?: string } = {}) =>
  encoding === 'base64' ? new File(uri).base64() : new File(uri).text();

export const readDirectoryAsync = async (uri: string) => new Directory(uri).list().map(({ name }) => name);

export async function deleteAsync(uri: string) {
  const entry = entryAt(uri);
  if (entry.exists) entry.delete();
}
