import { useEffect, useState } from 'react';
import { Image } from 'react-native';

const MOST_WIDTH = 220;
const MOST_HEIGHT = 72;

/** The business's logo on a client's page, in its own proportions. Renders nothing until its size is known. */
export function BusinessLogo({ uri, name }: { uri: string | null; name: string }) {
  const [size, setSize] = useState<{ width: number; height: number }>();
  useEffect(() => {
    if (uri)
      Image.getSize(
        uri,
        (width, height) => setSize({ width, height }),
        () => {},
      );
  }, [uri]);
  if (!uri || !size) return null;
  const scale = Math.min(1, MOST_WIDTH / size.width, MOST_HEIGHT / size.height);
  return (
    <Image
      aria-label={name}
      source={{ uri }}
      style={{ width: size.width * scale, height: size.height * scale }}
    />
  );
}
