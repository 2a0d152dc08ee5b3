import { test } from 'node:test';
import { killWhileTyping } from './killWhileTyping.ts';

test('a program killed in the middle of typing leaves one whole earlier save', () => killWhileTyping(1));
