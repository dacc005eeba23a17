/*
 * Moves Collider's bodies and works out the numbers around them: throw speeds, the wedge that
 * shows a weight, and the slider's scale for the physics speed. A step first moves each body and
 * mirrors it at the walls, and only then parts the pairs that overlap. Speeds are capped both when
 * a throw is measured and at each step. Nothing is remembered between calls, so the caller keeps
 * the bodies and the pointer's trail.
 */
import { clamp } from "../../../shared/clamp";
import { PHYSICS_SPEED_RANGE } from "../../../shared/instruments/instrument-settings";

// Lengths are pixels of the stage, and speeds pixels per second.

export interface ColliderBody {
  /** A node's id, or "listener". */
  key: string;
  x: number;
  y: number;
  vx: number;
  vy: number;
  radius: number;
}

export interface PointerSample {
  x: number;
  y: number;
  /** Milliseconds. */
  time: number;
}

export const COLLIDER_NODE_RADIUS = 22;
export const COLLIDER_LISTENER_RADIUS = 27;

const COLLIDER_MAX_SPEED = 3000;
const COLLIDER_MIN_THROW_SPEED = 250;
const LONGEST_STEP_SECONDS = 0.05;
const THROW_LOOK_BACK_MS = 20;

/** Equal masses, and no friction: what is thrown flies until it is caught. */
export function stepColliderPhysics(
  bodies: ColliderBody[],
  elapsedSeconds: number,
  width: number,
  height: number,
  physicsSpeed: number,
  collisionsEnabled: boolean,
): ColliderBody[] {
  // A long gap between frames counts as 0.05 s at most, lest bodies leap across the stage. A
  // physics speed of 0 freezes them but keeps their velocities.
  const seconds = clamp(elapsedSeconds, 0, LONGEST_STEP_SECONDS) * Math.max(0, physicsSpeed);
  const moved = bodies.map((body) => {
    const velocity = cappedVelocity(body.vx, body.vy);
    const [x, vx] = bounce(body.x + velocity.vx * seconds, velocity.vx, body.radius, width);
    const [y, vy] = bounce(body.y + velocity.vy * seconds, velocity.vy, body.radius, height);
    return { ...body, x, y, vx, vy };
  });
  if (!collisionsEnabled) return moved;
  // Each pair is met once. `collide` changes the bodies in place, so later pairs see the result of
  // earlier ones; these are the copies made above, not the caller's bodies.
  for (const [index, first] of moved.entries()) {
    for (const second of moved.slice(index + 1)) collide(first, second);
  }
  return moved;
}

/** Null for a release that is too slow to be a throw. */
export function estimateThrowVelocity(samples: PointerSample[]) {
  const last = samples.at(-1);
  if (!last) return null;
  // Takes the newest sample that is at least 20 ms older than the last, so that only the end of
  // the gesture counts. A shorter trail is measured from its start.
  const from = samples.findLast(({ time }) => last.time - time >= THROW_LOOK_BACK_MS) ?? samples[0];
  if (!from) return null;
  // The floor of a millisecond prevents a division by zero, as with a single sample, which then
  // has no speed and gives null.
  const seconds = Math.max(0.001, (last.time - from.time) / 1000);
  const velocity = cappedVelocity((last.x - from.x) / seconds, (last.y - from.y) / seconds);
  return Math.hypot(velocity.vx, velocity.vy) < COLLIDER_MIN_THROW_SPEED ? null : velocity;
}

/** A wedge that runs clockwise from the top, as SVG path data. */
export function colliderWeightArcPath(cx: number, cy: number, r: number, fraction: number) {
  if (fraction <= 0) return "";
  const arc = `A ${r} ${r} 0`;
  // An SVG arc that ends where it starts draws nothing, so a full circle is made of two halves.
  if (fraction >= 0.9999) {
    return `M ${cx - r} ${cy} ${arc} 1 0 ${cx + r} ${cy} ${arc} 1 0 ${cx - r} ${cy}`;
  }
  const pointAt = (share: number) => {
    const angle = -Math.PI / 2 + 2 * Math.PI * share;
    return `${cx + r * Math.cos(angle)} ${cy + r * Math.sin(angle)}`;
  };
  // The first flag picks the longer arc for shares above one half; the 1 after it makes the arc
  // run clockwise.
  return `M ${cx} ${cy} L ${pointAt(0)} ${arc} ${fraction > 0.5 ? 1 : 0} 1 ${pointAt(fraction)} Z`;
}

/**
 * Squaring gives slow speeds more of the slider: its middle is a quarter of the maximum.
 * `physicsSpeedToSlider` is the inverse within the range.
 */
export function sliderToPhysicsSpeed(position: number) {
  return clamp(position, 0, 1) ** 2 * PHYSICS_SPEED_RANGE.max;
}

export function physicsSpeedToSlider(physicsSpeed: number) {
  return Math.sqrt(clamp(physicsSpeed / PHYSICS_SPEED_RANGE.max, 0, 1));
}

function cappedVelocity(vx: number, vy: number) {
  // Both parts shrink alike, so the direction stays. At rest the quotient is Infinity and the
  // scale 1.
  const scale = Math.min(1, COLLIDER_MAX_SPEED / Math.hypot(vx, vy));
  return { vx: vx * scale, vy: vy * scale };
}

/**
 * Mirrors the overshoot: with radius 22, a place of 20 becomes 24. The sign of the speed is set,
 * not flipped, so a body can't be sent back into the wall it is leaving.
 */
function bounce(place: number, speed: number, radius: number, length: number): [number, number] {
  // On a stage narrower than the body both walls fall together at `radius`, instead of changing
  // sides.
  const farWall = Math.max(radius, length - radius);
  if (place < radius) return [2 * radius - place, Math.abs(speed)];
  if (place > farWall) return [2 * farWall - place, -Math.abs(speed)];
  return [place, speed];
}

function collide(first: ColliderBody, second: ColliderBody) {
  const touching = first.radius + second.radius;
  let [dx, dy] = [second.x - first.x, second.y - first.y];
  if (Math.hypot(dx, dy) >= touching) return;
  // Bodies at the same point have no direction between them, so they part sideways.
  if (Math.hypot(dx, dy) < 0.001) [dx, dy] = [1, 0];
  const distance = Math.hypot(dx, dy);
  const [nx, ny] = [dx / distance, dy / distance];
  // The speed at which the two approach along the line between their centres. Zero if they are
  // separating already: they are pushed apart but not pulled back together.
  const closing = Math.max(0, (first.vx - second.vx) * nx + (first.vy - second.vy) * ny);
  // Each body yields half. Centres 40 apart with radii of 22 overlap by 4, so each moves by 2.
  const overlap = (touching - distance) / 2;
  for (const body of [first, second]) {
    const away = body === first ? -1 : 1;
    body.vx += away * closing * nx;
    body.vy += away * closing * ny;
    body.x += away * overlap * nx;
    body.y += away * overlap * ny;
  }
}
