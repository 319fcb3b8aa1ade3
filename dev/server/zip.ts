/**
 * Builds a zip archive in memory. Each file adds a body and a directory entry, and the directory
 * with its end record follows after all bodies.
 */
const UTF8_NAMES = 0x800;
/**
 * For each byte value, its remainder in CRC-32, worked out bit by bit, so that checksum needs one
 * lookup a byte.
 */
const TABLE = Array.from({ length: 256 }, (_, byte) => {
  let value = byte;
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1;
  return value >>> 0;
});

/** An archive of uncompressed files, with their sizes where a simple reader looks for them. */
export function zip(files: Record<string, Uint8Array>): Buffer {
  const bodies: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const [path, content] of Object.entries(files)) {
    const name = Buffer.from(path);
    // These 26 bytes stand alike in the directory entry and in front of the body, so they are
    // filled once.
    const facts = Buffer.alloc(26);
    facts.writeUInt16LE(20, 0);
    facts.writeUInt16LE(UTF8_NAMES, 2);
    facts.writeUInt32LE(checksum(content), 10);
    facts.writeUInt32LE(content.length, 14);
    facts.writeUInt32LE(content.length, 18);
    facts.writeUInt16LE(name.length, 22);
    const rest = Buffer.alloc(14);
    // Where this file's body starts. A 5-byte name with 10 bytes of content takes 30 + 5 + 10, so
    // the next one starts at 45.
    rest.writeUInt32LE(offset, 10);
    directory.push(Buffer.from('PK\x01\x02\x14\0', 'latin1'), facts, rest, name);
    const body = Buffer.concat([Buffer.from('PK\x03\x04', 'latin1'), facts, name, content]);
    bodies.push(body);
    offset += body.length;
  }
  const listing = Buffer.concat(directory);
  const end = Buffer.alloc(22);
  end.write('PK\x05\x06', 'latin1');
  end.writeUInt16LE(bodies.length, 8);
  end.writeUInt16LE(bodies.length, 10);
  end.writeUInt32LE(listing.length, 12);
  end.writeUInt32LE(offset, 16);
  return Buffer.concat([...bodies, listing, end]);
}

function checksum(content: Uint8Array): number {
  let value = 0xffffffff;
  for (const byte of content) value = TABLE[(value ^ byte) & 0xff]! ^ (value >>> 8);
  // XOR gives a signed number; the shift makes it unsigned, as writeUInt32LE refuses negative
  // ones.
  return (value ^ 0xffffffff) >>> 0;
}
