/*
 * Drives the gate with fake timers, noting the order in which blocks are revealed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createFirstPaintGate, type HomeLaneHold } from './first-paint-gate';

let gate: HomeLaneHold;
let revealed: string[];
const hold = (name: string) => gate.holdFirstPaint(name, () => revealed.push(name));
/**
 * Longer than one faked animation frame of about 16 ms.
 */
const nextFrame = () => vi.advanceTimersByTime(20);

beforeEach(() => {
  vi.useFakeTimers();
  gate = createFirstPaintGate();
  revealed = [];
});
afterEach(() => void vi.useRealTimers());

test('blocks are revealed together, in one frame', () => {
  hold('slideshow');
  gate.markFirstPaint('slideshow');
  nextFrame();
  expect(revealed).toEqual([]);
  // Marks the block before holding it, and holding a block that is ready opens the gate.
  gate.ready('guji', () => revealed.push('guji'));
  expect(revealed).toEqual([]);
  nextFrame();
  expect(revealed).toEqual(['slideshow', 'guji']);
});

test('patience ends, also when there was nothing to reveal yet', () => {
  vi.advanceTimersByTime(2500);
  hold('slideshow');
  // The gate opened empty at 2500 ms, so a later hold reveals without a frame.
  expect(revealed).toEqual(['slideshow']);
});
