#pragma once

typedef int tbool;

typedef struct SMikkTSpaceContext SMikkTSpaceContext;

// How the caller's mesh is read, and where the tangents go. A corner is vertex `iVert` of face `iFace`.
typedef struct {
  int (*m_getNumFaces)(const SMikkTSpaceContext* pContext);
  int (*m_getNumVerticesOfFace)(const SMikkTSpaceContext* pContext, const int iFace);
  void (*m_getPosition)(const SMikkTSpaceContext* pContext, float fvPosOut[], const int iFace, const int iVert);
  void (*m_getNormal)(const SMikkTSpaceContext* pContext, float fvNormOut[], const int iFace, const int iVert);
  void (*m_getTexCoord)(const SMikkTSpaceContext* pContext, float fvTexcOut[], const int iFace, const int iVert);
  // The bitangent is fSign * cross(normal, tangent).
  void (*m_setTSpaceBasic)(const SMikkTSpaceContext* pContext, const float fvTangent[], const float fSign,
                           const int iFace, const int iVert);
  // Never called by this implementation.
  void (*m_setTSpace)(const SMikkTSpaceContext* pContext, const float fvTangent[], const float fvBiTangent[],
                      const float fMagS, const float fMagT, const tbool bIsOrientationPreserving, const int iFace,
                      const int iVert);
} SMikkTSpaceInterface;

struct SMikkTSpaceContext {
  SMikkTSpaceInterface* m_pInterface;
  void* m_pUserData;
};

#ifdef __cplusplus
extern "C" {
#endif

// Hands a tangent to every corner of every triangle. Returns 0 when there is no triangle or a function is missing.
tbool genTangSpaceDefault(const SMikkTSpaceContext* pContext);

#ifdef __cplusplus
}
#endif
