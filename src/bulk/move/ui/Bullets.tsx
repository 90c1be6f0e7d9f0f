import { Text, View } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';

export function Bullets({ title, lines }: { title?: string; lines: string[] }) {
  const texts = useTextStyles();
  if (!lines.length) return null;
  return (
    <View>
      {title ? <Text style={texts.label}>{title}</Text> : null}
      {lines.map((line, i) => (
        <Text key={i} style={texts.body}>{`• ${line}`}</Text>
      ))}
    </View>
  );
}
