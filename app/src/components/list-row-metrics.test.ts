import { expect, it } from 'vitest';
import { ListRowMetrics } from './list-row-metrics';

function metricsOf(count: number, height = 76): ListRowMetrics {
  const metrics = new ListRowMetrics();
  metrics.setDefaultHeight(height);
  metrics.setCount(count);
  return metrics;
}

it('places rows of different heights, and finds them again', () => {
  const metrics = metricsOf(4, 10);
  metrics.observe([
    { idx: 1, id: 'b', height: 30 },
    { idx: 2, id: 'c', height: 0 },
  ]);
  expect([-1, 0, 1, 2, 3, 4, 9].map(index => metrics.topOf(index))).toEqual([
    0, 0, 10, 40, 50, 60, 60,
  ]);
  expect([-5, 0, 9.9, 10, 39, 40, 60, 99].map(y => metrics.indexAt(y))).toEqual([
    0, 0, 0, 1, 1, 2, 3, 3,
  ]);
  metrics.observe([{ idx: 1, id: 'b', height: 10 }]);
  expect(metrics.totalHeight()).toBe(40);
});

it('forgets what it has seen when rows have shifted', () => {
  const metrics = metricsOf(3, 10);
  metrics.observe([{ idx: 2, id: 'c', height: 30 }]);
  metrics.observe([{ idx: 0, id: 'a', height: 15 }]);
  expect(metrics.totalHeight()).toBe(55);
  metrics.observe([{ idx: 0, id: 'new', height: 12 }]);
  expect(metrics.totalHeight()).toBe(32);
});

it('follows a growing and a shrinking list', () => {
  const metrics = metricsOf(2, 10);
  expect(metrics.totalHeight()).toBe(20);
  metrics.setCount(500);
  metrics.observe([{ idx: 499, id: 'z', height: 25 }]);
  expect(metrics.totalHeight()).toBe(5015);
  metrics.setCount(7.9);
  expect([metrics.count(), metrics.totalHeight()]).toEqual([7, 70]);
  metrics.setCount(500);
  expect(metrics.totalHeight()).toBe(5015);
  metrics.setCount(-3);
  expect([metrics.count(), metrics.indexAt(50)]).toEqual([0, 0]);
});

it('never counts with rows that have no height', () => {
  const metrics = metricsOf(5, 0);
  expect([metrics.defaultHeight(), metrics.totalHeight()]).toEqual([1, 5]);
});
