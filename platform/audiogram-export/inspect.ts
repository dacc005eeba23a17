import { createReadStream } from "node:fs";
import { createFile, type Movie, MP4BoxBuffer, type Track } from "mp4box";
import type { AudiogramInspection } from "../../shared/audiogram/manifest";

const CODEC_NAMES = [
  ["avc", "h264"],
  ["mp4a.40", "aac"],
] as const;

/** Says what is in the file, whatever was meant to be. */
export async function inspectVideo(path: string): Promise<AudiogramInspection> {
  const movie = await readIndex(path);
  const [video] = movie.videoTracks;
  const [audio] = movie.audioTracks;
  if (!video?.video || !audio?.audio) throw new Error("The file lacks a video or an audio track");
  const picture = presentedSpan(video);
  const sound = presentedSpan(audio);
  return {
    ok: true,
    videoTrackCount: movie.videoTracks.length,
    audioTrackCount: movie.audioTracks.length,
    videoCodec: codecName(video),
    audioCodec: codecName(audio),
    width: video.video.width,
    height: video.video.height,
    audioStartSeconds: sound.start,
    durationSeconds: Math.max(picture.start + picture.duration, sound.start + sound.duration),
    videoDurationSeconds: picture.duration,
    audioDurationSeconds: sound.duration,
    audioSampleRate: audio.audio.sample_rate,
    audioChannelCount: audio.audio.channel_count,
    audioBitRate: audio.bitrate,
  };
}

/** Our files have their index at the head, so little more than that is read. */
async function readIndex(path: string) {
  const parser = createFile();
  let movie: Movie | undefined;
  parser.onReady = (index) => {
    movie = index;
  };
  let position = 0;
  for await (const chunk of createReadStream(path) as AsyncIterable<Buffer>) {
    parser.appendBuffer(MP4BoxBuffer.fromArrayBuffer(new Uint8Array(chunk).buffer, position));
    position += chunk.length;
    if (movie) return movie;
  }
  throw new Error("The file is no complete MP4");
}

/** By the edit list: a track's own duration includes the encoder's priming, which nobody hears. */
function presentedSpan({ edits, duration, timescale, movie_timescale }: Track) {
  if (!edits?.length) return { start: 0, duration: duration / timescale };
  const seconds = (ofPauses: boolean) =>
    edits
      .filter((edit) => (edit.media_time === -1) === ofPauses)
      .reduce((sum, edit) => sum + edit.segment_duration / movie_timescale, 0);
  return { start: seconds(true), duration: seconds(false) };
}

function codecName({ codec }: Track) {
  return CODEC_NAMES.find(([prefix]) => codec.startsWith(prefix))?.[1] ?? codec;
}
